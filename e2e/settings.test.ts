import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type FakeModelProvider, startModelProvider } from '../fakes/modelProvider.ts';
import { type FakeSpeech, startSpeechServices } from '../fakes/speech.ts';
import { eventually } from '../src/shared/eventually.fixture.ts';
import { launchBrowser } from './browser.ts';
import { type RunningHost, startHost } from './host.ts';

/** One pixel. */
const PICTURE = new Uint8Array(
  Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  ),
);

let host: RunningHost;
let provider: FakeModelProvider;
let speech: FakeSpeech;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  provider = await startModelProvider();
  speech = await startSpeechServices();
  host = await startHost({ env: { QUORVANTILE_DASHSCOPE_URL: speech.url } });
  browser = await launchBrowser();
  page = await browser.newPage();
  await page.goto(host.url);
  await page.getByTitle('设置').click();
});
afterAll(async () => {
  await browser?.close();
  await host?.stop();
  await provider?.close();
  await speech?.close();
});

it('takes a newcomer from the built-in service to a provider of their own that answers', async () => {
  await page.getByText('自定义AI服务', { exact: true }).click();
  await page.getByText('+ 新增提供商').click();
  await page.getByLabel('显示名称').fill('宿舍线路');
  await page.getByLabel('提供商类型').selectOption('Custom');
  await page.getByLabel('API Key').fill('sk-1');
  await page.getByLabel('模型 ID').fill('refuse-503');
  await page.getByLabel('Base URL').fill(`${provider.url}/v1`);
  await page.getByText('测试连接').click();
  await page.getByText(/^连接失败：.*服务暂时不可用/).waitFor();
  expect(await host.invoke('settings:getProviders')).toEqual([]);

  await page.getByLabel('模型 ID').fill('ok');
  await page.getByLabel('设为默认提供商').check();
  await page.getByText('添加提供商').click();
  await page.getByText('宿舍线路').click();
  // The stored key, which the page only has in its sealed form.
  await page.getByText('测试连接').click();
  await page.getByText('连接成功，可以用').waitFor();
  expect(provider.requests.at(-1)!.headers.authorization).toBe('Bearer sk-1');

  // Whoever clicks into the field replaces the whole key.
  await page.getByLabel('API Key').click();
  await page.keyboard.type('sk-2');
  await page.getByText('保存修改').click();
  await page.getByText('保存修改').waitFor({ state: 'detached' });
  await page.getByText('宿舍线路').click();
  await page.getByText('测试连接').click();
  await page.getByText('连接成功，可以用').waitFor();
  expect(provider.requests.at(-1)!.headers.authorization).toBe('Bearer sk-2');
});

it('brings a map back from its backup with every card in its place, and with its pictures', async () => {
  const { id: mindmap_id } = await host.invoke('db:createMindmap', { title: '光' });
  const pasted = await host.invoke('image:savePasted', PICTURE, 'image/png');
  const add = (parent_id: number | null, title: string, level: number) =>
    host.invoke('db:createNode', {
      mindmap_id,
      parent_id,
      title,
      level,
      description: `# ${title}\n\n![图片](${pasted.url})`,
    });
  const root = await add(null, '光', 0);
  const a = await add(root.id, 'A', 1);
  const x = await add(a.id, 'X', 0);
  await host.invoke('db:createEdge', { mindmap_id, source_node_id: a.id, target_node_id: x.id });

  await page.getByText('数据', { exact: true }).click();
  const download = page.waitForEvent('download');
  await page.getByText('导出所有数据').click();
  const file = await download;
  expect(file.suggestedFilename()).toMatch(/^quorvantile-backup-\d{4}-\d\d-\d\d\.json$/);

  const importFile = async (buffer: Buffer) => {
    const chooser = page.waitForEvent('filechooser');
    const answer = page.waitForEvent('dialog');
    await page.getByText('导入数据').click();
    await (await chooser).setFiles({ name: 'backup.json', mimeType: 'application/json', buffer });
    const dialog = await answer;
    await dialog.accept();
    return dialog.message();
  };
  const backup = readFileSync(await file.path());
  expect(await importFile(backup.subarray(0, -3))).toMatch('导入失败');
  expect(readdirSync(join(host.dataFolder, 'images'))).toEqual([pasted.fileName]);
  expect(await importFile(backup)).toBe('成功导入 1 张思维导图');

  const [copy, original] = await host.invoke('db:listMindmaps');
  expect(original!.id).toBe(mindmap_id);
  const nodes = await host.invoke('db:getNodes', copy!.id);
  const [, fileName = ''] = /local\/([^#]+)#1x1/.exec(nodes[0]!.description)!;
  expect(fileName).not.toBe(pasted.fileName);
  const picture = await fetch(`${host.url}/images/${fileName}`);
  expect(new Uint8Array(await picture.arrayBuffer())).toEqual(PICTURE);
  const titleOf = (id: number | null) => nodes.find((node) => node.id === id)?.title ?? null;
  const before = (description: string) => description.replaceAll(fileName, pasted.fileName);
  expect(nodes.map((node) => [node.title, titleOf(node.parent_id), before(node.description)])).toEqual([
    ['光', null, root.description],
    ['A', '光', a.description],
    ['X', 'A', x.description],
  ]);
  const edges = await host.invoke('db:getEdges', copy!.id);
  expect(edges.map((edge) => [titleOf(edge.source_node_id), titleOf(edge.target_node_id)])).toEqual([
    ['A', 'X'],
  ]);
});

it('lets the chosen voice be heard, and every tutor with its own', async () => {
  const spoken = () => {
    const { body } = speech.requests.findLast(({ method }) => method === 'POST')!;
    return (body as { input: { voice: string; text: string } }).input;
  };
  const preview = page.getByRole('button', { name: '试听' });
  await page.getByRole('button', { name: '语音朗读' }).click();
  await page.getByText('阿里云 Qwen-TTS').click();
  await page.getByLabel('音色').selectOption('Cherry');
  await preview.click();
  await page.getByText('试听失败: 语音还没配好，缺少 API Key').waitFor();
  await page.getByPlaceholder('填入阿里云 DashScope API Key').fill('key');
  await preview.click();
  await page.getByText('试听已开始播放').waitFor();
  expect(spoken()).toMatchObject({ voice: 'Cherry', text: expect.stringContaining('我是芊悦。') });
  await page.getByPlaceholder('已配置（留空则不修改）').waitFor();

  await page.getByRole('button', { name: 'Agent 管理' }).click();
  await preview.click();
  await page.getByText('先起个名字再试听。').waitFor();
  await page.getByLabel('名字').fill('苏老师');
  await page.getByLabel('音色').selectOption('Serena');
  await preview.click();
  await page.getByRole('button', { name: '苏老师' }).waitFor();
  await eventually(() => expect(spoken().voice).toBe('Serena'));
  expect((await host.invoke('agent:list')).at(-1)).toMatchObject({ name: '苏老师', voice: 'Serena' });
});
