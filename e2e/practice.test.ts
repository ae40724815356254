import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type FakeModelProvider, fakeProvider, startModelProvider } from '../fakes/modelProvider.ts';
import { eventually } from '../src/shared/eventually.fixture.ts';
import { launchBrowser } from './browser.ts';
import { type RunningHost, startHost } from './host.ts';

let service: FakeModelProvider;
let host: RunningHost;
let browser: Browser;
let page: Page;
let mapId: number;

beforeAll(async () => {
  [service, host] = await Promise.all([startModelProvider(), startHost()]);
  browser = await launchBrowser();
  page = await browser.newPage({ viewport: { width: 1400, height: 900 } });
  await host.invoke('settings:setSetting', 'ai_service_mode', 'custom');
  await host.invoke('settings:saveProvider', fakeProvider(service));
  mapId = (await host.invoke('db:createMindmap', { title: '光合作用' })).id;
  for (const title of ['色素', '光解', '固定']) await learnedPoint(title);
  await page.goto(host.url);
  await page.getByTitle('思维导图列表').click();
});
afterAll(async () => {
  await browser?.close();
  await host?.stop();
  await service?.close();
});

const addPoint = (title: string) =>
  host.invoke('db:createNode', {
    mindmap_id: mapId,
    title,
    content: `${title}是光合作用里不能缺少的一个环节，少了它后面的反应就停下来。`,
  });

/** A point whose cards were all answered well just now. */
async function learnedPoint(title: string): Promise<void> {
  const { id } = await addPoint(title);
  const { cards } = await host.invoke('coverage:fillGaps', id);
  expect(cards.length).toBeGreaterThan(0);
  await host.invoke(
    'review:setCollected',
    cards.map((card) => card.id),
    true,
  );
  for (const card of cards) await host.invoke('review:grade', { card_id: card.id, rating: 4 });
}

const dialog = () => page.getByRole('dialog');
const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first().click();

it('sits an exam in which no word is lost by a slip, and gets a card for what was missing', async () => {
  await press('考试');
  await dialog().getByText('这里还差 1 个').waitFor();
  expect(await dialog().getByText('开考出题').count()).toBe(0);
  await press('关闭');
  await learnedPoint('还原');

  await press('考试');
  await press('开考出题');
  const boxes = dialog().getByPlaceholder('写下你的理解');
  await boxes.first().fill('色素是光合作用里不能缺少的一个环节，少了它后面的反应就停下来');
  await boxes.nth(1).fill('   ');
  await page.mouse.click(20, 500);
  await dialog().waitFor({ state: 'detached' });
  await press('考试');
  await dialog().getByText('交卷批改（已写 1/4 题）').waitFor();
  expect(await boxes.first().inputValue()).toMatch(/^色素是/);

  service.answer = () => '抱歉，我不能批改。';
  await press(/^交卷批改/);
  await dialog().getByText('考试 · 批改返回空结果').waitFor();
  // Grading goes on without the dialog, and whoever opens it again finds no paper to write on.
  let grade = () => {};
  const graded = new Promise((resolve) => (grade = () => resolve(null)));
  service.answer = () => graded;
  await dialog().getByRole('button', { name: '交卷批改' }).dblclick();
  await dialog().getByText('正在逐题批改…').waitFor();
  await press('关闭');
  await press('考试');
  await dialog().getByText('正在逐题批改…').waitFor();
  grade();
  await dialog().getByText('这次考了 25 分。').waitFor();
  service.answer = () => null;
  expect(await dialog().getByText('这个考点已经补了一张复习卡').count()).toBe(3);
  await eventually(async () => expect((await host.invoke('review:stats')).due).toBe(3));
  await press('关闭');
});

it('tells what to do next for each point, and does it', async () => {
  await addPoint('呼吸');
  await press('掌握情况');
  await dialog().getByText('这张图有 5 个知识点：1 个都还记得').waitFor();
  await press('出卡');
  await dialog().getByText('先给它们出卡').waitFor({ state: 'detached' });
  await dialog()
    .getByRole('listitem')
    .filter({ hasText: '呼吸' })
    .getByText(/^卡还没练过（/)
    .waitFor();

  const due = await dialog().locator('.insight-group', { hasText: '现在能练的' }).elementHandle();
  await press('无需卡片');
  await dialog().getByText('标了「无需卡片」的 1 个知识点').waitFor();
  await press('需要卡片');
  await dialog().getByText('标了「无需卡片」的 1 个知识点').waitFor({ state: 'detached' });
  // A group that was drawn anew would have folded up.
  expect(await due!.evaluate((group) => group.isConnected)).toBe(true);

  await press('去复习');
  await page.getByText('看全部到期').waitFor();
});

it('plans a course over the half hours of a normal day', async () => {
  await host.invoke('kb:create', '植物');
  await press('知识库');
  await press(/^植物/);
  const chooser = page.waitForEvent('filechooser');
  await press('上传文档');
  await (await chooser).setFiles(join(import.meta.dirname, '../fakes/光合作用讲义.txt'));
  await press('划课');
  await page.getByText('4 节已划完').waitFor();

  await press('目标');
  await page.getByLabel('选一门课').selectOption('植物 课程（4 节）');
  await press('定为目标');
  await page.getByText('已上 0 / 4 节').waitFor();
  // In a window where nothing scrolls, too, the half hours stay under the pointer while the day above them changes.
  await page.setViewportSize({ width: 1400, height: 1200 });
  const first = page.getByRole('button', { name: '08:00-08:30' });
  const { x, y } = (await first.boundingBox())!;
  for (const minutes of [30, 0, 30]) {
    await page.mouse.click(x + 5, y + 5);
    await page.getByText(`每天可投入 ${minutes} 分钟`).waitFor();
    expect((await first.boundingBox())!.y).toBeCloseTo(y, 0);
  }
  for (const cell of ['08:30-09:00', '20:00-20:30']) await press(cell);
  await page.getByText('现在每天 90 分钟 · 08:00-09:00 · 20:00-20:30').waitFor();
  const finishDay = await eventually(async () => {
    const { slots, summary } = await host.invoke('schedule:overview');
    expect(slots.minutes).toBe(90);
    return summary.finish_day!;
  });
  await page.getByText(`预计 ${finishDay} 上完`).waitFor();

  // At the end of a month the last lessons stand on the next page.
  const [year, month, day] = finishDay.split('-').map(Number);
  if (!(await page.getByText(`${year} 年 ${month} 月`).isVisible())) await press('下一月');
  const date = page.getByText(String(day), { exact: true });
  await page.locator('.goals-day:not(.outside)', { has: date }).click();
  await page.getByText('植物 课程 · 第 4 节').waitFor();
});
