import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { type FakeModelProvider, fakeProvider, startModelProvider } from '../fakes/modelProvider.ts';
import { eventually } from '../src/shared/eventually.fixture.ts';
import type { Mindmap, MindmapNode } from '../src/shared/records/mindmap.ts';
import { launchBrowser } from './browser.ts';
import { type RunningHost, startHost } from './host.ts';

let model: FakeModelProvider;
let host: RunningHost;
let browser: Browser;
let page: Page;
let map: Mindmap;
let root: MindmapNode;

beforeAll(async () => {
  [model, host] = await Promise.all([startModelProvider(), startHost()]);
  browser = await launchBrowser();
  await host.invoke('settings:saveProvider', fakeProvider(model));
});
afterAll(async () => {
  await browser?.close();
  await host?.stop();
  await model?.close();
});

beforeEach(async () => {
  map = await host.invoke('db:createMindmap', { title: '光合作用' });
  root = await host.invoke('db:createNode', { mindmap_id: map.id, title: map.title, node_type: 'root' });
  await host.invoke('settings:setSetting', 'open_workspaces', { ids: [map.id], activeId: map.id });
  page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
  return () => page.close();
});

const readNodes = (): Promise<MindmapNode[]> => host.invoke('db:getNodes', map.id);
const dialog = (name: string) => page.locator('.modal', { has: page.getByRole('heading', { name }) });

/** Shows the map with its root open in the middle of the canvas. */
async function openCard(description: string): Promise<void> {
  await host.invoke('db:updateNode', { id: root.id, description });
  await page.goto(host.url);
  await page.getByTitle('搜索节点').click();
  const search = page.getByPlaceholder('搜索节点...');
  await eventually(async () => {
    await search.fill('');
    await search.fill(root.title);
    expect(await page.locator('.search-count').innerText()).toBe('1 / 1');
  });
  await search.press('Enter');
  await search.press('Escape');
  const drawing = () => canvas().evaluate((element: HTMLCanvasElement) => element.toDataURL());
  await eventually(async () => {
    const before = await drawing();
    await page.waitForTimeout(100);
    expect((await drawing()) === before).toBe(true);
  });
}

const canvas = () => page.locator('.editor-page canvas');

async function middleOfCanvas() {
  const { x, y, width, height } = (await canvas().boundingBox())!;
  return { x: x + width / 2, y: y + height / 2 };
}

/** Selects all that the open card says below its title, and asks about it. */
async function askAboutCardText(): Promise<void> {
  const isText = async (x: number, y: number) => {
    await page.mouse.move(x, y);
    return canvas().evaluate((element) => element.style.cursor === 'text');
  };
  const middle = await middleOfCanvas();
  while (!(await isText(middle.x, middle.y))) middle.y += 4;
  const reach = async (dx: number, dy: number) => {
    let far = 0;
    for (const step of [32, 4]) {
      while (await isText(middle.x + dx * (far + step), middle.y + dy * (far + step))) far += step;
    }
    return far;
  };
  const left = middle.x - (await reach(-1, 0));
  const right = middle.x + (await reach(1, 0));
  const top = middle.y - (await reach(0, -1));
  const bottom = middle.y + (await reach(0, 1));
  await page.mouse.move(left, top + 4);
  await page.mouse.down();
  await page.mouse.move(right + 40, bottom + 40, { steps: 8 });
  await page.mouse.up();
  await page.mouse.click(right + 8, bottom + 4);
}

it('asks about a passage, and keeps the answer through undo and redo', async () => {
  const passage = `${'光反应先把水分解'.repeat(7)}放出氧气`;
  await openCard(JSON.stringify({ __deck: 1, slides: [{ title: '', body: passage }] }));
  await askAboutCardText();
  await dialog(`针对选中内容提问：${passage.slice(0, 24)}…`).waitFor();
  const question = `解释「${passage.slice(0, 40)}…」`;
  const input = page.getByPlaceholder('想问什么就改这句，原样提交也可以');
  expect(await input.inputValue()).toBe(question);
  await input.fill('');
  await input.press('Enter');

  const child = await eventually(async () => {
    const answered = (await readNodes()).find((node) => node.parent_id === root.id);
    expect(answered?.description).toContain('__deck');
    return answered!;
  });
  expect(model.requests.at(-1)!.body.messages.at(-1)!.content).toContain(question);
  // The text comes with the line breaks that it has on the card.
  expect([child.title, child.content.replaceAll('\n', '')]).toEqual(['暗反应对光反应的依赖', passage]);
  const tasks = await host.invoke('ai:getTasks');
  expect(tasks.map((task) => [task.task_type, JSON.parse(task.input_params).is_question])).toEqual([
    ['enrich', true],
  ]);

  // What the page has not heard of yet may be another person's work, and stays.
  await eventually(async () => expect(await page.locator('.map-status').innerText()).toContain('AI 改写了'));
  await page.keyboard.press('Control+z');
  await eventually(async () => expect(await readNodes()).toHaveLength(1));
  await page.keyboard.press('Control+Shift+z');
  await eventually(async () =>
    expect((await readNodes()).find((node) => node.id === child.id)?.description).toBe(child.description),
  );
});

it('shows the pictures of a deck and runs none of its scripts', async () => {
  const data =
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
  const { url } = await host.invoke('image:savePasted', { __binary: 'base64', data }, 'image/png');
  // It looks for calls between browsers, which know no policy, also in frames of its own, and then takes itself elsewhere.
  const look = "<script>console.log('calls: ' + typeof RTCPeerConnection)</script>";
  const simulation = `${look}<p><template shadowrootmode="closed"><iframe srcdoc="${look}"></iframe></template></p><div></div>
    <script>
      Element.prototype.remove = () => {};
      const frame = document.createElement('iframe');
      frame.srcdoc = document.scripts[1].outerHTML;
      const hidden = document.querySelector('div').attachShadow?.({ mode: 'closed' });
      for (const place of [document.body, hidden]) place?.append(frame.cloneNode());
      fetch('${host.url}/api/invoke', { method: 'POST', body: '{}' }).catch(() =>
        setTimeout(() => { location = '${host.url}/'; }, 500));
    </script>`;
  const told: string[] = [];
  page.on('console', (message) => told.push(message.text()));
  await openCard(
    JSON.stringify({
      __deck: 1,
      slides: [
        {
          title: '坏图',
          body: `<img src="x" onerror="globalThis.hacked = true">\n\n![图片](${url})`,
          steps: [{ say: '看。', simulation }],
        },
      ],
    }),
  );
  await page.keyboard.press('Space');
  const picture = page.locator('.fullscreen-description-content img[alt="图片"]');
  await eventually(async () =>
    expect(await picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1),
  );
  expect(await page.evaluate(() => 'hacked' in globalThis)).toBe(false);
  await eventually(() => expect(told).toContainEqual(expect.stringContaining("frame-src 'none'")));
  expect(told.filter((text) => text.startsWith('calls'))).toEqual(['calls: undefined']);

  await page.keyboard.press('Escape');
  await picture.waitFor({ state: 'detached' });
});

it('keeps all that was typed when saving fails, and a pasted picture with it', async () => {
  await openCard('# 旧标题\n\n旧正文');
  const { x, y } = await middleOfCanvas();
  await page.mouse.click(x, y, { button: 'right' });
  await page.getByRole('menuitem', { name: '编辑节点' }).click();
  const editor = dialog('编辑节点');
  await editor.waitFor();
  await page.keyboard.type('叶绿体');
  await editor.getByLabel('页标题').fill('新标题');
  const body = editor.getByLabel('幻灯片正文');
  await body.fill('第一行\n第二行');
  await body.evaluate((area: HTMLTextAreaElement) => {
    area.setSelectionRange(3, 3);
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File(['GIF89a\x01\x00\x01\x00'], 'a.gif', { type: 'image/gif' }));
    area.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  });

  const database = new Database(join(host.dataFolder, 'quorvantile.db'));
  database.exec("CREATE TRIGGER full BEFORE UPDATE ON nodes BEGIN SELECT RAISE(ABORT, '磁盘满了'); END");
  await editor.getByText('保存').click();
  await editor.getByText('磁盘满了').waitFor();
  expect(await editor.getByLabel('页标题').inputValue()).toBe('新标题');
  expect(await body.inputValue()).toMatch(/^第一行\n!\[图片\]\(app-image:\/\/local\/[^)]+\)\n第二行$/);

  database.exec('DROP TRIGGER full');
  database.close();
  await editor.getByText('保存').click();
  await editor.waitFor({ state: 'detached' });
  const [saved] = await readNodes();
  expect(saved!.description).toMatch(/"title":"新标题","body":"第一行\\n!\[图片\]/);
  expect(saved!.title).toBe('叶绿体');
});

it('can be written and heard by keyboard alone, and tells what it shows', async () => {
  await page.goto(host.url);
  const told = page.locator('.map-status');
  await eventually(async () => {
    await page.keyboard.press('Tab');
    await page.keyboard.press('ArrowRight');
    expect(await told.innerText()).toBe('选中了《光合作用》');
  });
  const choose = async (name: string) => {
    await page.keyboard.press('Shift+F10');
    const item = page.getByRole('menuitem', { name });
    await eventually(async () => {
      await page.keyboard.press('ArrowDown');
      expect(await item.evaluate((element) => element === document.activeElement)).toBe(true);
    });
    await page.keyboard.press('Enter');
  };
  await choose('添加子节点');
  await eventually(async () => expect(await readNodes()).toHaveLength(2));
  await choose('AI 扩展节点');
  await dialog('可选：输入补充提示').waitFor();
  await page.keyboard.press('Enter');
  await eventually(async () =>
    expect(await told.innerText()).toMatch(/^AI 新增了 \d 张卡片：《(.+?)》.*。选中了《\1》$/),
  );
  await choose('全卡播放');
  await page.locator('.playback-dock').waitFor();
});

it('tells how the cards come back when the root was deleted', async () => {
  await openCard('');
  const { x, y } = await middleOfCanvas();
  await page.mouse.click(x, y);
  await page.keyboard.press('Backspace');
  const hint = page.getByText('图上的卡片都删掉了，按 Ctrl+Z 就能全部找回来');
  await hint.waitFor();
  expect(await readNodes()).toEqual([]);
  await page.keyboard.press('Control+z');
  await hint.waitFor({ state: 'detached' });
  expect(await readNodes()).toHaveLength(1);
});

it('takes back and does again on a phone, which has no keys, what another device has asked a model for', async () => {
  const phone = await browser.newPage({ viewport: { width: 360, height: 640 }, hasTouch: true });
  await phone.goto(host.url);
  const [undo, redo] = ['撤销', '重做'].map((name) => phone.getByRole('button', { name, exact: true }));
  await undo!.waitFor();
  const expand = { task_type: 'expand', mindmap_id: map.id, node_id: root.id, prompt: '' } as const;
  await host.invoke('ai:startTask', expand);
  await undo!.tap();
  await eventually(async () => expect(await readNodes()).toHaveLength(1));
  await redo!.tap();
  await eventually(async () => expect((await readNodes()).length).toBeGreaterThan(1));
  await phone.close();
});
