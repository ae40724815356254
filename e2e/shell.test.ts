import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { eventually } from '../src/shared/eventually.fixture.ts';
import { launchBrowser } from './browser.ts';
import { type RunningHost, startHost } from './host.ts';

let host: RunningHost;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  host = await startHost();
  browser = await launchBrowser();
  page = await browser.newPage();
  await page.goto(host.url);
});
afterAll(async () => {
  await browser?.close();
  await host?.stop();
});

const editorShown = () => page.locator('.workspace-layer:not(.hidden) canvas').waitFor();

it('creates a map, opens it, and finds it again in the list and after a reload', async () => {
  const title = page.getByPlaceholder('新建思维导图标题');
  await title.focus();
  const keyboard = await page.context().newCDPSession(page);
  await keyboard.send('Input.imeSetComposition', { text: 'liangzi', selectionStart: 7, selectionEnd: 7 });
  await title.press('Enter');
  await title.fill('  量子 ');
  await title.press('Enter');
  await editorShown();

  const maps = await host.invoke('db:listMindmaps');
  expect(maps).toEqual([expect.objectContaining({ title: '量子', visibility: 'private' })]);
  const map = maps[0]!;
  expect(await host.invoke('db:getNodes', map.id)).toEqual([
    expect.objectContaining({ title: '量子', node_type: 'root', parent_id: null }),
  ]);
  await eventually(async () =>
    expect(await host.invoke('settings:getSetting', 'open_workspaces')).toEqual({
      ids: [map.id],
      activeId: map.id,
    }),
  );

  await page.reload();
  await editorShown();

  await page.getByTitle('打开的工作区').click();
  await page.getByTitle('关闭这个工作区').click();
  await page.getByText('我的思维导图').waitFor();
  // A map that another device makes shows at once.
  await host.invoke('db:createMindmap', { title: '来自手机' });
  await page.getByText('来自手机').waitFor();
  const bin = page.getByLabel('删除「来自手机」');
  await bin.click();
  await page.getByRole('button', { name: '取消' }).click();
  expect(await bin.evaluate((button) => button === document.activeElement)).toBe(true);
  await page.getByPlaceholder('搜索标题或描述...').fill(' 光');
  await page.getByText('没有找到匹配的思维导图').waitFor();
  await page.getByPlaceholder('搜索标题或描述...').fill(' 量');
  await page.locator('.mindmap-card').click();
  await editorShown();
});

it('builds an open map when it is first shown, and keeps a picture of the one in front alone', async () => {
  const ids = (await host.invoke('db:listMindmaps')).map((map) => map.id);
  // What the page itself keeps of the map that was opened last must not come after this.
  await eventually(async () =>
    expect(await host.invoke('settings:getSetting', 'open_workspaces')).toMatchObject({
      ids: [expect.any(Number)],
    }),
  );
  await host.invoke('settings:setSetting', 'open_workspaces', { ids, activeId: ids[0]! });
  await page.reload();
  await editorShown();
  const drawn = () =>
    page.locator('.workspace-layer canvas').evaluateAll((canvases) =>
      (canvases as HTMLCanvasElement[]).map((canvas) => {
        const { width, height } = canvas;
        return width > 0 && canvas.getContext('2d')!.getImageData(0, 0, width, height).data.some(Boolean);
      }),
    );
  await eventually(async () => expect(await drawn()).toEqual([true]));

  for (const shown of [1, 0, 1]) {
    await page.getByTitle('打开的工作区').click();
    await page.locator('.title-bar-ws-open').nth(shown).click();
    await eventually(async () => expect(await drawn()).toEqual([shown === 0, shown === 1]));
  }
});

it('goes back one step after the other, over a reload too, and keeps a dialog with a longer text', async () => {
  const phone = await browser.newPage({ viewport: { width: 390, height: 844 } });
  const openFromMenu = async (name: string) => {
    await phone.getByLabel('展开菜单').click();
    await phone.getByRole('button', { name, exact: true }).click();
  };
  const heading = (name: string) => phone.getByRole('heading', { name, exact: true }).first();
  await phone.goto(host.url);
  await openFromMenu('目标');
  await openFromMenu('设置');
  await heading('AI 服务').waitFor();
  await phone.reload();
  const canvas = phone.locator('.workspace-layer:not(.hidden) canvas');
  await canvas.waitFor();
  const entries = await phone.evaluate(() => history.length);
  await phone.reload();
  await canvas.waitFor();
  expect(await phone.evaluate(() => history.length)).toBe(entries);
  await phone.goBack();
  await heading('AI 服务').waitFor();
  await phone.goBack();
  await heading('目标').waitFor();
  await phone.goBack();

  const { x, y, width, height } = (await canvas.boundingBox())!;
  await phone.mouse.click(x + width / 2, y + height / 2, { button: 'right' });
  const menu = phone.getByRole('menu');
  await menu.waitFor();
  await phone.goBack();
  await menu.waitFor({ state: 'detached' });
  const edit = async () => {
    await phone.mouse.click(x + width / 2, y + height / 2, { button: 'right' });
    await phone.getByRole('menuitem', { name: '编辑节点' }).click();
    await phone.getByLabel('内容', { exact: true }).waitFor();
  };
  await edit();
  await phone.goBack();
  await phone.getByLabel('内容', { exact: true }).waitFor({ state: 'detached' });
  await edit();
  await phone.getByLabel('内容', { exact: true }).fill('叶绿体里的色素吸收阳光');
  for (let press = 0; press < 2; press++) {
    await phone.goBack();
    // Nobody presses again before the entry of what stays is there.
    await phone.waitForFunction(() => history.state !== null);
  }
  await phone.getByLabel('关闭', { exact: true }).click();
  await phone.getByRole('button', { name: '确认放弃' }).click();
  await phone.waitForFunction(() => history.state === null);
  await phone.goBack();
  expect(phone.url()).toBe('about:blank');
  await phone.close();
});

it('asks a newcomer with a provider of their own for it, and only once', async () => {
  await host.invoke('builtin:setMode', 'custom');
  await page.reload();
  await page.getByText('下一步').click();
  await page.getByLabel('显示名称').fill('我的服务');
  await page.getByLabel('模型 ID').fill('m');
  await page.getByText('下一步').click();
  await page.getByText('开始使用').click();
  await editorShown();
  expect(await host.invoke('settings:getProviders')).toHaveLength(1);

  await page.reload();
  await editorShown();
  expect(await page.locator('.wizard-card').count()).toBe(0);

  // Who has entered a provider in the settings has never met the wizard, and needs none.
  await host.invoke('settings:setSetting', 'firstTimeComplete', false);
  await page.reload();
  await editorShown();
  expect(await page.locator('.wizard-card').count()).toBe(0);
});

it('stays on the list when somebody goes there while the program asks for a provider', async () => {
  await page.routeWebSocket('**/api/socket', (toPage) => {
    const toHost = toPage.connectToServer();
    toHost.onMessage((message) => void setTimeout(() => toPage.send(message), 2000));
  });
  await page.reload();
  await page.getByTitle('思维导图列表').click();
  await page.getByText('我的思维导图').waitFor();

  // With no map open, the list itself would lead on to the newest one.
  await host.invoke('settings:setSetting', 'open_workspaces', { ids: [], activeId: null });
  await page.reload();
  await page.getByTitle('思维导图列表').click();
  await page.locator('.mindmap-card').first().waitFor();
});

it('says in a browser that is too old for its code which ones it needs', async () => {
  const old = await browser.newPage();
  await old.addInitScript(() => {
    CSS.supports = () => false;
  });
  await old.goto(host.url);
  await old.getByText('这个浏览器太旧了').waitFor();
  await old.waitForLoadState('networkidle');
  expect(await old.locator('#root').innerText()).toMatch(/^这个浏览器太旧了.*Safari 16\.4.*$/);
  expect(await page.getByText('这个浏览器太旧了').count()).toBe(0);
  await old.close();
});
