import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type FakeModelProvider, fakeProvider, startModelProvider } from '../fakes/modelProvider.ts';
import { eventually } from '../src/shared/eventually.fixture.ts';
import { launchBrowser } from './browser.ts';
import { type RunningHost, startHost } from './host.ts';

const samples = join(import.meta.dirname, '../src/kb/parse/samples');

let service: FakeModelProvider;
let host: RunningHost;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  [service, host] = await Promise.all([startModelProvider(), startHost()]);
  browser = await launchBrowser();
  page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
  await host.invoke('settings:setSetting', 'ai_service_mode', 'custom');
  await host.invoke('settings:saveProvider', fakeProvider(service));
});
afterAll(async () => {
  await browser?.close();
  await host?.stop();
  await service?.close();
});

const embedWith = (model: string) =>
  host.invoke('kb:saveEmbeddingConfig', { baseUrl: `${service.url}/v1`, apiKey: 'key', model });

it('takes a learner from a pile of files to passages that answer', async () => {
  await embedWith('first');
  await page.goto(host.url);
  await page.getByTitle('知识库').click();
  await page.getByText('新建知识库').first().click();
  await page.getByLabel('名称').fill('植物');
  await page.keyboard.press('Enter');

  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: '上传文档' }).click();
  const files = ['columns.pdf', 'notes.docx', 'notes.epub', 'notes.mobi'];
  await (await chooser).setFiles(files.map((name) => join(samples, name)));
  await eventually(async () => expect(await page.getByText('已就绪').count()).toBe(4));

  await page.getByLabel('调整文档的先后顺序').first().press('ArrowDown');
  await eventually(async () =>
    expect(await page.locator('.library-document-name strong').allInnerTexts()).toEqual([
      'notes.docx',
      'columns.pdf',
      'notes.epub',
      'notes.mobi',
    ]),
  );

  await page.getByText('检索调试').click();
  await page.getByPlaceholder('输入一句查询').fill('卡尔文循环');
  await page.keyboard.press('Enter');
  await page.getByText('查看正文').first().click();
  await page.getByText('二氧化碳被 RuBisCO 固定').first().waitFor();
});

it('says when the index is stale, and makes a new one at a press', async () => {
  await embedWith('second');
  await page.reload();
  await page.getByTitle('知识库').click();
  await page.getByRole('button', { name: '植物', exact: true }).click();
  await page.getByText('向量来自 first，与当前配置的 second 不可比').waitFor();
  await page.getByText('重建索引', { exact: true }).click();
  await page.getByText('确认重建').click();
  await page.getByText(/^重建完成：4 个文档/).waitFor();
  await page.getByText('需要重建').waitFor({ state: 'detached' });
});

it('lets the AI expand a card from the chosen base, which the map remembers', async () => {
  const map = await host.invoke('db:createMindmap', { title: '呼吸作用' });
  await host.invoke('db:createNode', { mindmap_id: map.id, title: '呼吸作用', node_type: 'root' });
  await host.invoke('settings:setSetting', 'open_workspaces', { ids: [map.id], activeId: map.id });
  await page.reload();
  const { x, y, width, height } = (await page.locator('.editor-page canvas').boundingBox())!;
  const expand = async () => {
    await page.mouse.click(x + width / 2, y + height / 2, { button: 'right' });
    await page.getByRole('menuitem', { name: 'AI 扩展节点' }).click({ timeout: 1000 });
  };
  // The card comes into its place first.
  await eventually(expand);
  await page.getByLabel('知识库增强（可选）').selectOption('植物（4 文档）');
  await page.getByText('确认', { exact: true }).click();
  await eventually(() => {
    const chat = service.requests.find(({ path }) => path.endsWith('/chat/completions'));
    expect(JSON.stringify(chat?.body.messages)).toContain('细胞呼吸分解有机物，释放能量。');
  });
  await eventually(expand);
  expect(await page.getByLabel('知识库增强（可选）').inputValue()).toBe('1');
});

it('shows on one device what another one uploads, and deletes one document at a double click', async () => {
  const { id } = await host.invoke('kb:create', '共用的库');
  const phone = await browser.newPage();
  const open = async (device: Page) => {
    await device.goto(host.url);
    await device.getByTitle('知识库').click();
    await device.getByRole('button', { name: '共用的库', exact: true }).click();
    await device.getByText('暂无文档').waitFor();
  };
  await Promise.all([page, phone].map(open));
  const choose = async (device: Page, ...files: string[]) => {
    const chooser = device.waitForEvent('filechooser');
    await device.getByRole('button', { name: '上传文档' }).click();
    const dialog = await chooser;
    return () => dialog.setFiles(files.map((name) => join(samples, name)));
  };

  await (await choose(phone, 'notes.docx', 'notes.epub', 'columns.pdf'))();
  const names = () => page.locator('.library-document-name strong').allInnerTexts();
  await eventually(async () => expect(await names()).toEqual(['notes.docx', 'notes.epub', 'columns.pdf']));
  await page.getByTitle('删除').first().click();
  await eventually(async () => expect(await names()).toEqual(['notes.epub', 'columns.pdf']));
  // The second press of a double one, with the next document under the pointer.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });

  await (await choose(page, 'columns.pdf', 'notes.mobi', 'notes.docx'))();
  await page.getByText('「columns.pdf」该文件已存在于知识库中，后面的 2 个文件还没上传').waitFor();
  expect(await names()).toEqual(['notes.epub', 'columns.pdf']);

  const upload = await choose(page, 'notes.mobi');
  await host.invoke('kb:delete', id);
  await page.getByText('选择或创建知识库').waitFor();
  await upload();
  await page.getByText('「notes.mobi」这个知识库已经不在了').waitFor();
});

it('asks before it deletes a whole base', async () => {
  const names = async () => (await host.invoke('kb:list')).map(({ name }) => name);
  await page.getByLabel('删除「植物」').dblclick();
  await page.getByText('连同 4 个文档一起删掉？').waitFor();
  expect(await names()).toEqual(['植物']);
  await page.getByText('确认删除').click();
  await eventually(async () => expect(await names()).toEqual([]));
});

it('keeps the key of one service from another', async () => {
  await page.getByTitle('设置').click();
  await page.locator('.settings-items').getByText('知识库').click();
  await page.getByPlaceholder('已配置（留空则不修改）').waitFor();
  await page.getByText('智谱 GLM').click();
  await page.getByPlaceholder('填这一家的 API Key').waitFor();
  await page.getByRole('button', { name: '保存', exact: true }).click();
  await page.getByText('API Key 还空着，填完再保存').waitFor();
});
