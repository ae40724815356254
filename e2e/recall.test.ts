import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type FakeModelProvider, fakeProvider, startModelProvider } from '../fakes/modelProvider.ts';
import type { Mindmap, MindmapNode } from '../src/shared/records/mindmap.ts';
import { launchBrowser } from './browser.ts';
import { type RunningHost, startHost } from './host.ts';

let model: FakeModelProvider;
let host: RunningHost;
let browser: Browser;
let page: Page;
let map: Mindmap;
let node: MindmapNode;

beforeAll(async () => {
  [model, host] = await Promise.all([startModelProvider(), startHost()]);
  browser = await launchBrowser();
  page = await browser.newPage({ viewport: { width: 1400, height: 900 } });
  await host.invoke('settings:setSetting', 'ai_service_mode', 'custom');
  await host.invoke('settings:saveProvider', fakeProvider(model));
  map = await host.invoke('db:createMindmap', { title: '光合作用' });
  node = await host.invoke('db:createNode', {
    mindmap_id: map.id,
    title: '光反应',
    content: '在类囊体膜上把水分解。',
    node_type: 'root',
  });
  await host.invoke('db:addChild', node.id, { title: '色素' });
  const database = new Database(join(host.dataFolder, 'quorvantile.db'));
  database.prepare('INSERT INTO node_recalls (node_id) VALUES (?)').run(node.id);
  database.close();
});
afterAll(async () => {
  await browser?.close();
  await host?.stop();
  await model?.close();
});

const button = (name: string) => page.getByRole('button', { name, exact: true });
const readNodes = () => host.invoke('db:getNodes', map.id);

it('answers a question on what is due, and files the answer into its card', async () => {
  await page.goto(host.url);
  await page.getByTitle('复习', { exact: true }).click();
  await button('开始回想').waitFor();
  const box = page.getByPlaceholder('针对这个知识点提问，回车发送…');
  await box.fill('为什么在膜上？');
  await box.press('Enter');
  await page.getByText('你自己的笔记里是这样说的').waitFor();
  await button('用聊天记录更新导图').click();
  await page.getByText('思维导图已更新：「光合作用」更新1').waitFor();
  await page.getByText('导图更新 1 / 1').waitFor();
  expect((await readNodes())[0]!.description).toContain('复习时弄清的一点');
});

it('recalls it with the coach, and brings it back later', async () => {
  await button('开始回想').click();
  const box = page.getByPlaceholder('想起来什么说什么，说不全也没关系');
  await box.fill('在类囊体膜上把水分解');
  await box.press('Enter');
  await page.getByText('讲完 1 / 2 个知识点').waitFor();
  await button('结束回想').click();
  await button('回到导图').click();
  await button('完成本轮').click();
  await page.getByText('本轮回想 1 个，其中 0 个判成「忘记」。').waitFor();
  expect((await readNodes()).map(({ recall_score }) => recall_score)).toEqual([10, 0]);
  expect(await host.invoke('recall:listDue')).toEqual([]);
});
