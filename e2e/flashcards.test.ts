import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type FakeModelProvider, fakeProvider, startModelProvider } from '../fakes/modelProvider.ts';
import { eventually } from '../src/shared/eventually.fixture.ts';
import type { Mindmap } from '../src/shared/records/mindmap.ts';
import { launchBrowser } from './browser.ts';
import { type RunningHost, startHost } from './host.ts';

let model: FakeModelProvider;
let host: RunningHost;
let browser: Browser;
let page: Page;
let map: Mindmap;

beforeAll(async () => {
  [model, host] = await Promise.all([startModelProvider(), startHost()]);
  browser = await launchBrowser();
  page = await browser.newPage({ viewport: { width: 1400, height: 900 } });
  await host.invoke('settings:setSetting', 'ai_service_mode', 'custom');
  map = await host.invoke('db:createMindmap', { title: '光合作用' });
  await host.invoke('db:createNode', {
    mindmap_id: map.id,
    title: '水的光解',
    content: '水被分解成氧气、氢离子和电子',
    node_type: 'root',
  });
  await host.invoke('settings:setSetting', 'open_workspaces', { ids: [map.id], activeId: map.id });
});
afterAll(async () => {
  await browser?.close();
  await host?.stop();
  await model?.close();
});

const useModel = (modelId: string) => host.invoke('settings:saveProvider', fakeProvider(model, modelId));
const button = (name: string) => page.getByRole('button', { name, exact: true });
const cards = () => host.invoke('review:listAll');

it('tells why no cards could be made for a map', async () => {
  await useModel('refuse-401');
  await page.goto(host.url);
  await page.getByTitle('闪卡管理').click();
  await button('生成闪卡').click();
  await page.getByLabel('导图', { exact: true }).selectOption('光合作用');
  await button('开始生成').click();
  await page.locator('.map-fill .error-line').waitFor();
  expect(await page.getByText('这张图没有新的闪卡').count()).toBe(0);
});

it('makes the cards that a node lacks, and leads to their review', async () => {
  await useModel('ok');
  await page.getByTitle('思维导图列表').click();
  await page.locator('.mindmap-card').click();
  const canvas = page.locator('.editor-page canvas');
  await eventually(async () => {
    const { x, y, width, height } = (await canvas.boundingBox())!;
    await page.mouse.click(x + width / 2, y + height / 2, { button: 'right' });
    await page.getByRole('menuitem', { name: '闪卡与考点' }).click({ timeout: 500 });
  });
  await page.getByText('这个知识点还没有闪卡').waitFor();
  await button('评估考点覆盖').click();
  await button('按缺失考点补 2 张卡').click();
  await button('复习这个知识点的闪卡').click();
  await page.getByText('1 / 2').waitFor();
});

async function answer(isRight: boolean): Promise<void> {
  const front = await page.locator('.review-front').innerText();
  const card = (await cards()).find((each) => each.front === front)!;
  const options = card.question_type === 'true_false' ? ['对', '错'] : card.options;
  await button(options.find((option) => (option === card.correct_answer) === isRight)!).click();
}

it('grades what was forgotten at once, and asks again about what was looked up', async () => {
  const repetitions = async () => (await cards()).map((card) => card.repetitions).sort();
  // While the node of a card is covered, the map has no tools.
  const tools = page.locator('.review-page .quick-actions');
  await tools.waitFor({ state: 'detached' });
  await answer(false);
  await page.getByText('已按「忘记」评分').waitFor();
  await tools.waitFor();
  expect(await repetitions()).toEqual([0, 1]);
  // The canvas takes the keys of the window, and the node of the card is selected on it.
  await page.keyboard.press('Backspace');
  // The verdict has the focus, and the way on follows it.
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await tools.waitFor({ state: 'detached' });
  await page.getByTitle('在这张思维导图上打开这个知识点').click();
  await answer(true);
  await page.getByText('轻松回忆起来').click();
  await page.getByText('刚才在这张图上看过这个知识点的讲解，确定算「良好」吗？').waitFor();
  expect(await repetitions()).toEqual([0, 1]);
  await button('确定要这样评').click();
  await page.getByText('这个知识点的闪卡已复习完').waitFor();
  expect(await repetitions()).toEqual([1, 1]);
  // In the middle between the panels.
  await page.locator('.review-page canvas').click({ position: { x: 690, y: 430 } });
  await page.keyboard.press('Delete');
  expect(await host.invoke('db:getNodes', map.id)).toHaveLength(1);
});
