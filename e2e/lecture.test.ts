import { expect, it } from 'vitest';
import { fakeProvider } from '../fakes/modelProvider.ts';
import { serializeDeck } from '../src/shared/deck.ts';
import { eventually } from '../src/shared/eventually.fixture.ts';
import { card, dock, host, page, play, slide, speech, subtitle, swipe, useLecture } from './lectureCard.ts';

useLecture();

/** How much of the map is lit, in pixels. */
const litPixels = () =>
  page.locator('.editor-page canvas').evaluate((canvas: HTMLCanvasElement) => {
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
    let count = 0;
    for (let at = 0; at < data.length; at += 4) {
      if (data[at]! > 230 && data[at + 1]! > 200 && data[at + 2]! < 190) count++;
    }
    return count;
  });

it('shows and speaks one sentence after the other', async () => {
  await page.addInitScript(() => {
    const moments: [string, number][] = [];
    Object.assign(window, { moments });
    for (const type of ['pointerdown', 'playing', 'ended']) {
      addEventListener(type, () => moments.push([type, performance.now()]), true);
    }
    let shown = '';
    setInterval(() => {
      const text = document.querySelector('.playback-subtitle')?.textContent ?? '';
      if (text && text !== shown) moments.push([text, performance.now()]);
      shown = text;
    }, 5);
  });
  await play();
  await eventually(async () => expect(await litPixels()).toBeGreaterThan(2000));
  await eventually(async () => expect(await dock().count()).toBe(0));

  const moments = await page.evaluate(() => (window as unknown as { moments: [string, number][] }).moments);
  const said = moments.filter(([what]) => what.endsWith('。'));
  expect(said.map(([what]) => what)).toEqual(['先看光反应。', '再看暗反应。', '合起来就是光合作用。']);
  const lastBefore = (what: string, time: number) =>
    moments.findLast((moment) => moment[0] === what && moment[1] <= time)![1];
  const [first, second] = said.map(([, time]) => time) as [number, number];
  expect(first - lastBefore('pointerdown', first)).toBeGreaterThan(1990);
  expect(second - lastBefore('ended', second)).toBeGreaterThan(310);
  expect(lastBefore('ended', second) - lastBefore('playing', second)).toBeGreaterThan(1000);
  expect(await litPixels()).toBeLessThan(50);
});

it('leaves every step to the user while speech is off', async () => {
  await host.invoke('tts:setConfig', { enabled: false });
  const asked = speech.requests.length;
  await play();
  await eventually(async () => expect(await subtitle()).toBe('先看光反应。'));
  await page.waitForTimeout(1000);
  await page.keyboard.press('.');
  expect(await subtitle()).toBe('再看暗反应。');

  await page.getByTitle('倍速').waitFor({ state: 'detached' });
  await page.evaluate(() => document.body.append(document.createElement('textarea')));
  await page.locator('textarea').press('.');
  expect([await page.locator('textarea').inputValue(), await subtitle()]).toEqual(['.', '再看暗反应。']);

  await page.locator('textarea').evaluate((field) => field.remove());
  await page.keyboard.press('.');
  expect(await subtitle()).toBe('合起来就是光合作用。');
  await page.keyboard.press('.');
  expect(await dock().count()).toBe(0);
  expect(speech.requests).toHaveLength(asked);
});

it('leaves the menu of the title bar within reach on a phone, where it covers the map', async () => {
  await host.invoke('tts:setConfig', { enabled: false });
  await play();
  await page.setViewportSize({ width: 390, height: 844 });
  await page.locator('.playback-slides').waitFor();
  await page.getByLabel('展开菜单').click();
  await page.getByRole('button', { name: '目标', exact: true }).click();
  await page.getByRole('heading', { name: '目标', exact: true }).first().waitFor();
});

it('presses nothing with the tap that brings the bar back on a phone, nor with a second one at once', async () => {
  const description = serializeDeck([slide('光反应', ['叶绿体里的色素吸收阳光，'.repeat(12), '光反应'])]);
  await host.invoke('db:updateNode', { id: card.id, description });
  await play();
  await page.setViewportSize({ width: 390, height: 844 });
  const pause = page.getByTitle('暂停讲解');
  const { x, y, width, height } = (await pause.boundingBox())!;
  const tap = () => page.touchscreen.tap(x + width / 2, y + height / 2);
  await page.locator('.playback-bar-idle').waitFor();
  await tap();
  await tap();
  await page.locator('.playback-bar:not(.unseen)').waitFor();
  expect(await pause.count()).toBe(1);
  await tap();
  await page.getByTitle('继续讲解').waitFor();
});

it('takes no tap in a panel that has only just come back on a phone', async () => {
  await page.goto(host.url);
  await page.getByTitle('展开随聊面板').click();
  await play();
  await page.setViewportSize({ width: 390, height: 844 });
  const fold = page.getByTitle('收折').and(page.locator(':visible'));
  const isPressedAtOnce = page.evaluate(async () => {
    for (;;) {
      await new Promise(requestAnimationFrame);
      const button = document.querySelector('.side-panel:not(.collapsed) .panel-collapse-edge');
      const { x, y, width, height } = button?.getBoundingClientRect() ?? new DOMRect();
      if (button) return document.elementFromPoint(x + width / 2, y + height / 2) === button;
    }
  });
  await dock().getByTitle('结束讲解').tap();
  expect(await isPressedAtOnce).toBe(false);
  await fold.tap();
  await fold.waitFor({ state: 'hidden' });
});

it('leads from a panel that has the whole phone to the slide', async () => {
  await host.invoke('tts:setConfig', { enabled: false });
  await play();
  await page.getByTitle('展开随聊面板').click();
  await page.setViewportSize({ width: 390, height: 844 });
  await page.getByText('先看光反应。').and(page.locator(':visible')).tap();
  await page.locator('.playback-slides').waitFor();
  expect(await subtitle()).toBe('先看光反应。');
});

it('goes on under a thumb that swipes over the slide or starts on the track', async () => {
  await host.invoke('settings:setSetting', 'playback_auto_play', false);
  await play();
  await page.setViewportSize({ width: 390, height: 844 });
  await eventually(async () => expect(await subtitle()).toBe('先看光反应。'));
  const { y } = (await page.locator('.playback-seek-track').boundingBox())!;
  await swipe([60, 400], [380, 420]);
  await swipe([300, y], [310, y - 200]);
  await page.waitForTimeout(500);
  expect(await subtitle()).toBe('先看光反应。');
});

it('falls silent while somebody dictates', async () => {
  const description = serializeDeck([slide('光反应', ['叶绿体里的色素吸收阳光，'.repeat(8), '光反应'])]);
  await host.invoke('db:updateNode', { id: card.id, description });
  await host.invoke('settings:saveProvider', fakeProvider({ url: 'http://127.0.0.1:9' }));
  await play();
  const isHeard = () => page.locator('audio').evaluate(({ paused }: HTMLAudioElement) => !paused);
  await eventually(async () => expect(await isHeard()).toBe(true));
  await page.mouse.click(600, 400, { button: 'right' });
  await page.getByRole('menuitem', { name: 'AI 纠错' }).click();
  const microphone = page.getByLabel('说一句');
  await microphone.click();
  await page.getByTitle('说完这一句').waitFor();
  expect(await isHeard()).toBe(false);
  await microphone.click();
  await eventually(async () => expect(await isHeard()).toBe(true));
});
