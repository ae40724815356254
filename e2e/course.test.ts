import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type FakeModelProvider, fakeProvider, startModelProvider } from '../fakes/modelProvider.ts';
import { launchBrowser } from './browser.ts';
import { type RunningHost, startHost } from './host.ts';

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
  await host.invoke('kb:create', '植物');
});
afterAll(async () => {
  await browser?.close();
  await host?.stop();
  await service?.close();
});

const lessons = () => page.locator('.lesson-row').allInnerTexts();

it('divides a document into lessons, which can be renamed, deleted and made again', async () => {
  await page.goto(host.url);
  await page.getByTitle('知识库').click();
  expect(await page.getByTitle('知识库为空，无法开始学习').isDisabled()).toBe(true);
  await page.getByRole('button', { name: '植物', exact: true }).click();
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: '上传文档' }).click();
  await (await chooser).setFiles(join(import.meta.dirname, '../fakes/光合作用讲义.txt'));
  await page.getByText('这门课的原文还没划成课').waitFor();
  await page.getByRole('button', { name: '划课' }).click();
  await page.getByText('4 节已划完').waitFor();

  await page.getByRole('button', { name: '课程 · 4 课' }).click();
  await page.getByTitle('改名').first().click();
  await page.keyboard.type('叶子怎样抓住光');
  await page.keyboard.press('Escape');
  await page.getByTitle('改名').first().click();
  await page.keyboard.type('叶子怎样吃到光');
  await page.keyboard.press('Enter');
  await page.getByTitle('删除这一课').nth(1).click();
  await page.getByText('确认删除').click();
  await page.getByText('已划出 3 节 · 后面的原文还没划').waitFor();
  expect(await lessons()).toEqual([
    '第 1 课\n叶子怎样吃到光',
    '第 3 课\n暗反应：把二氧化碳变成糖',
    '第 4 课\n环境怎样影响光合速率',
  ]);
  await page.getByRole('button', { name: '划课' }).click();
  await page.getByText('4 节已划完').waitFor();
  expect((await lessons())[1]).toBe('第 2 课\n光反应：水、电子和 ATP');
});

it('begins the class on a new map, where it can be begun again when the tutor fails at first', async () => {
  service.answer = () => {
    throw new Error('the service is gone');
  };
  await page.getByRole('button', { name: '学习', exact: true }).click();
  expect(await page.getByPlaceholder('输入标题').inputValue()).toBe('植物');
  await page.getByPlaceholder('输入标题').fill('光合作用');
  await page.keyboard.press('Enter');
  await page.locator('.class-hint').waitFor();
  service.answer = () => null;
  await page.locator('.lesson-actions').first().getByText('上课', { exact: true }).click();
  await page.getByText('接下来解决一个问题').first().waitFor();
  const maps = await host.invoke('db:listMindmaps');
  expect(maps.map(({ title }) => title)).toEqual(['光合作用']);
  const [session] = await host.invoke('learning:listSessionHistory');
  expect(session).toMatchObject({ lesson_title: '叶子怎样吃到光', mindmap_id: maps[0]!.id });
  const { messages } = (await host.invoke('learning:getSession', session!.id))!;
  expect(messages.map(({ role }) => role)).toEqual(['user', 'assistant']);
});
