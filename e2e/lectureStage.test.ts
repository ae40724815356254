/** What moves beside the words of a lecture: simulations and animations. */
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { expect, it } from 'vitest';
import { serializeDeck } from '../src/shared/deck.ts';
import { eventually } from '../src/shared/eventually.fixture.ts';
import { card, host, page, play, subtitle, swipe, useLecture } from './lectureCard.ts';

useLecture();

/** So long the animation is told that each sentence of the first slide takes. */
const STEP_S = 2;

it.each(['click', 'drag'])('waits while the listener tries out a simulation with a %s', async (hand) => {
  const simulation = '<!DOCTYPE html><html><body><button>加光</button></body></html>';
  const said = '加一点光，看看水草放出多少气泡。';
  const steps = [{ say: said, simulation }, { say: '再看暗反应。' }];
  const description = serializeDeck([{ title: '动手', steps }]);
  await host.invoke('db:editNode', { id: card.id, description });
  await play();
  await page.locator('.playback-subtitle').waitFor();
  const button = page.frameLocator('.playback-sim-frame').getByText('加光');
  const { x, y } = (await button.boundingBox())!;
  if (hand === 'click') await button.click();
  else await swipe([x + 5, y + 5], [x + 60, y + 5]);
  await page.getByTitle('继续讲解').waitFor();
  await page.waitForTimeout(4000);
  expect(await subtitle()).toBe(said);
});

it('leads the animation of a slide through the steps that are spoken', async () => {
  storeAnimation(`<script>
    times = [];
    __qo_duration = 60;
    __qo_setTime = (time) => times.push(time);
  </script>`);
  await host.invoke('settings:setSetting', 'playback_auto_play', false);
  await host.invoke('settings:setSetting', 'playback_rate', 1.5);
  await play();
  const times = () => {
    const frame = page.frames().find((each) => each !== page.mainFrame())!;
    return frame.evaluate(() => (window as unknown as { times: number[] }).times);
  };
  await eventually(async () => expect(await subtitle()).toBe('先看光反应。'));
  await eventually(async () => {
    const told = await times();
    await page.waitForTimeout(200);
    expect(await times()).toEqual(told);
    // Before the lecture it ran on its own, over and over.
    const led = told.slice(1 + told.findLastIndex((time, i) => time < (told[i - 1] ?? 0)));
    expect(led.length).toBeGreaterThan(10);
    expect(led.at(-1)).toBeGreaterThan(STEP_S - 0.03);
    expect(led.at(-1)).toBeLessThanOrEqual(STEP_S);
  });

  await page.getByTitle('关闭语音朗读').click();
  await page.keyboard.press('.');
  await eventually(async () => expect((await times()).at(-1)).toBe(2 * STEP_S));
});

it('says so when an animation cannot be led', async () => {
  storeAnimation('<script>__qo_setTime = () => {}</script>');
  // An animation has six seconds to report, and the lecture must not have left its slide by then.
  await host.invoke('settings:setSetting', 'playback_auto_play', false);
  await play();
  await page.getByText('这份动画放不进放映——点「重做动画」重做一次。').waitFor();
});

function storeAnimation(html: string): void {
  const db = new Database(join(host.dataFolder, 'quorvantile.db'));
  db.prepare('INSERT INTO slide_animations (node_id, slide_index, html, created_at) VALUES (?, 0, ?, 0)').run(
    card.id,
    html,
  );
  db.close();
}
