/** The canvas under mouse, keys and fingers. */
import { expect, it } from 'vitest';
import { eventually } from '../src/shared/eventually.fixture.ts';
import {
  autoCollapse,
  canvas,
  cards,
  click,
  drag,
  fingers,
  nodeNamed,
  page,
  pointOn,
  rest,
  selectedTitles,
  setView,
  show,
  useCanvas,
  usePage,
  view,
} from './canvasMap.ts';

// Real mouse, key and touch input goes to a map drawn on a canvas, and what comes of it is read
// back from the scene, the stored nodes and the calls the bench records. A test opens a small map
// with show, which waits until the map rests, then takes points from the drawn cards and acts on
// them. Those points are page pixels worked out from the current zoom and pan, so they hold only
// until the view or the layout changes. The helpers share one current page, which is replaced
// before each test.
useCanvas();

it('moves a card into the sibling on whose middle it is dropped', async () => {
  await autoCollapse(false);
  await show(['根', ['甲', ['甲1']], ['乙']]);
  await drag(await pointOn('甲'), await pointOn('乙'));
  await rest();
  const [parent, moved] = [await nodeNamed('乙'), await nodeNamed('甲')];
  // Level 2 is right because the root counts as 0 and 乙 as 1. The order is 0 because 乙 had no
  // children before.
  expect([moved.parent_id, moved.level, moved.sort_order]).toEqual([parent.id, 2, 0]);
  const boxes = await cards();
  expect(boxes.甲!.x).toBeGreaterThan(boxes.乙!.x + boxes.乙!.w);
});

it('lets a card that was dropped on nothing go home, and a click select it', async () => {
  await autoCollapse(false);
  await show(['根', ['甲'], ['乙']]);
  const before = await cards();
  await drag(await pointOn('甲'), [1000, 800]);
  await rest();
  // The rectangles include pan and zoom, so this also proves that the view was not dragged along
  // in place of the card.
  expect(await cards()).toEqual(before);
  expect(await selectedTitles()).toEqual([]);
  await click('乙');
  expect(await selectedTitles()).toEqual(['乙']);
});

it('holds nothing any more once the button of the mouse is let go of beside the map', async () => {
  await autoCollapse(false);
  await show(['根', ['甲'], ['乙']]);
  // This button lies outside the canvas, so letting go over it sends the canvas no mouseup of its
  // own.
  const button = (await page.locator('[title="全部折叠"]').boundingBox())!;
  const beside: [number, number] = [button.x + 5, button.y + 5];
  const before = await cards();
  await drag(await pointOn('甲'), beside);
  // No button is down during this move. A card that was still held would follow the pointer to 乙
  // and change the rectangles.
  await page.mouse.move(...(await pointOn('乙')), { steps: 4 });
  await rest();
  expect(await cards()).toEqual(before);

  // On a Mac, Ctrl and a click open the menu, and the button is let go of there.
  await page.evaluate(
    ([clientX, clientY]) => {
      // No mouseup is sent after these two, so the contextmenu event alone has to end the hold on
      // the card.
      for (const type of ['mousedown', 'contextmenu'])
        canvasBench.engine.canvas.dispatchEvent(new MouseEvent(type, { clientX, clientY, ctrlKey: true }));
    },
    await pointOn('甲'),
  );
  await page.mouse.move(...(await pointOn('乙')), { steps: 4 });
  await rest();
  expect(await cards()).toEqual(before);

  const { panX } = await view();
  // The same for the view: it is dragged 200 pixels to the right and let go of over the button.
  // Asking for more than 100 leaves room for pixels lost before the drag begins.
  await drag([beside[0] - 200, 860], beside);
  const moved = await view();
  expect(moved.panX).toBeGreaterThan(panX + 100);
  await page.mouse.move(700, 450, { steps: 4 });
  expect(await view()).toEqual(moved);
});

it('presses the button that is drawn, also on an open card that is not selected', async () => {
  await show(['根', ['甲*']]);
  await click('甲*');
  // The click has opened the card and selected it. Taking the selection away leaves it open, which
  // is the state this test is about.
  await page.evaluate(() => canvasBench.ws.cv.clearSelection());
  await rest();
  const { x, y, w, h } = (await cards())['甲*']!;
  const pressed = await page.evaluate(
    async ({ left, right, bottom }) => {
      // Presses along one row, 27 pixels above the lower edge, at every fourth pixel. On a card
      // 300 pixels wide that makes 65 presses between the margins of 20.
      const hits: string[] = [];
      for (let at = left; at < right; at += 4) {
        // Emptied before each press, so that the first entry afterwards belongs to this point and
        // not to an earlier one.
        canvasBench.calls.length = 0;
        for (const type of ['mousedown', 'mouseup']) {
          const event = new MouseEvent(type, { clientX: at, clientY: bottom, bubbles: true });
          canvasBench.engine.canvas.dispatchEvent(event);
        }
        // A press may select the card, and the next one has to meet it unselected again.
        canvasBench.ws.cv.clearSelection();
        if (canvasBench.calls.length > 0) hits.push(String(canvasBench.calls[0]![0]));
      }
      // A button wider than 4 pixels is hit several times, so each name is kept once.
      return [...new Set(hits)];
    },
    { left: x + 20, right: x + w - 20, bottom: y + h - 27 },
  );
  expect(pressed).not.toContain('recall');
  expect(pressed).toContain('play');
});

it('asks about the text that is selected on a card, which stays where it is', async () => {
  await show(['根', ['甲*']]);
  await click('甲*');
  const before = (await cards())['甲*']!;
  const end = { x: before.x + 180, y: before.y + 134 };
  // Both ends have the same height, so the drag runs 140 pixels along the text.
  await drag([before.x + 40, end.y], [end.x, end.y]);
  expect((await cards())['甲*']).toEqual(before);
  const text = await page.evaluate(() => canvasBench.engine.selectedText());
  // The text has at least two characters, stays on one line and has no blank at either end.
  expect(text).toMatch(/^\S.*\S$/);

  const asked = await page.evaluate(({ x, y }) => {
    const { engine, calls } = canvasBench;
    const selection = engine.extras.textSelection;
    // Looks for the button under the end of the selection, from 0 to 56 pixels further down in
    // steps of 4, so the test needn't know its exact place.
    for (let below = 0; below < 60; below += 4) {
      // A press that misses can drop the selection, so it is put back before each try.
      engine.setTextSelection(selection);
      for (const type of ['mousedown', 'mouseup']) {
        const event = new MouseEvent(type, { clientX: x + 10, clientY: y + below, bubbles: true });
        engine.canvas.dispatchEvent(event);
      }
      // Searched by name, because presses that missed may have recorded other calls before it.
      const ask = calls.find(([name]) => name === 'ask');
      if (ask) return ask;
    }
    return null;
  }, end);
  expect(asked).toEqual(['ask', String((await nodeNamed('甲*')).id), text]);
});

it('walks and folds by keys, but not behind a dialog', async () => {
  await show(['根', ['甲', ['甲1']], ['乙']]);
  await click('根');
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('ArrowRight');
  expect(await selectedTitles()).toEqual(['甲1']);
  // Left goes back from 甲1 to its parent 甲, and down from there to the sibling 乙. A further press
  // of down has nowhere to go and keeps 乙.
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('ArrowDown');
  expect(await selectedTitles()).toEqual(['乙']);
  await page.keyboard.press('ArrowDown');
  expect(await selectedTitles()).toEqual(['乙']);
  await rest();
  const { x, y, w, h } = (await cards()).乙!;
  // The view has followed the keys: the selected card sits in the middle of the 1400 by 900 page.
  expect([Math.round(x + w / 2), Math.round(y + h / 2)]).toEqual([700, 450]);

  await page.evaluate(() =>
    document.body.insertAdjacentHTML('beforeend', '<div aria-modal="true"><button></button></div>'),
  );
  // 乙 is still selected while the focus is in the dialog, so only the dialog keeps Delete from
  // removing it.
  await page.focus('[aria-modal] button');
  await page.keyboard.press('Delete');
  expect(Object.keys(await cards())).toContain('乙');
  await page.evaluate(() => document.querySelector('[aria-modal]')!.remove());
  // With the dialog its focused button is gone too, and the focus falls back to the body. The same
  // key now reaches the map.
  await page.keyboard.press('Delete');
  await eventually(async () => expect(Object.keys(await cards())).not.toContain('乙'));
});

it('leaves the keys of the browser alone', async () => {
  await show(['根', ['甲']]);
  await click('甲');
  const before = await cards();
  const isLeft = (key: string, modifier: 'ctrlKey' | 'metaKey' | 'altKey') =>
    page.evaluate(
      ([key, modifier]) => {
        const init = { key, [modifier]: true, bubbles: true, cancelable: true };
        // dispatchEvent returns false once a handler has called preventDefault. That works only
        // for a cancelable event; without that flag the answer would be true whatever the map did.
        return document.body.dispatchEvent(new KeyboardEvent('keydown', init));
      },
      [key, modifier] as const,
    );
  for (const key of ['+', '-', '=', ' ', 'Backspace', 'ArrowLeft'])
    for (const modifier of ['ctrlKey', 'metaKey', 'altKey'] as const)
      expect([key, modifier, await isLeft(key, modifier)]).toEqual([key, modifier, true]);
  await rest();
  // Leaving the default alone is not enough: the map must not act on these keys either, so cards
  // and selection are compared as well.
  expect([await cards(), await selectedTitles()]).toEqual([before, ['甲']]);
});

it('has a frame, and a root to begin at, only for who has come to it by keys', async () => {
  await show(['根', ['甲']]);
  const frame = () => page.evaluate(() => getComputedStyle(canvasBench.engine.canvas).outlineStyle);
  // An empty place on the canvas. Coming by mouse gives no frame, and an arrow key finds no node
  // to begin at.
  await page.mouse.click(60, 860);
  await page.keyboard.press('ArrowRight');
  expect([await frame(), await selectedTitles()]).toEqual(['none', []]);
  /** As a dialog does that is closed by a key. */
  const giveFocusBack = async () => {
    await page.focus('[title="全部折叠"]');
    // The last input before the focus returns is a key, though the person came by mouse. The frame
    // must not appear for that.
    await page.keyboard.press('Escape');
    await page.evaluate(() => canvasBench.engine.canvas.focus());
  };
  await giveFocusBack();
  expect(await frame()).toBe('none');

  await page.focus('[title="全部折叠"]');
  // This moves the focus by keyboard, so the same return of focus now has to show the frame.
  await page.keyboard.press('Shift+Tab');
  await giveFocusBack();
  expect(await frame()).toBe('solid');
  await page.keyboard.press('ArrowRight');
  expect(await selectedTitles()).toEqual(['根']);
  await click('甲');
  expect(await frame()).toBe('none');
});

it('finds a node by its slides, inside a folded branch', async () => {
  await autoCollapse(false);
  await show(['根', ['甲', ['甲1*']], ['乙']]);
  await page.click('[title="全部折叠"]');
  await rest();
  expect(Object.keys(await cards())).toEqual(['根']);
  await page.click('[title="搜索节点"]');
  // These words stand in the text of both slides but not in the title. The count of 1 at the end
  // shows that a node is found once, however many of its slides match.
  await page.keyboard.type('间隔重复');
  await page.keyboard.press('Enter');
  await rest();
  // The card is missing from the scene while its branch is folded, so reading it here also proves
  // that the search unfolded the way to it.
  const { x, w } = (await cards())['甲1*']!;
  expect(Math.round(x + w / 2)).toBe(700);
  expect(await page.textContent('.search-count')).toBe('1 / 1');
});

it('leaves a card where it was when the system takes the finger away', async () => {
  await autoCollapse(false);
  await show(['根', ['甲'], ['乙']]);
  const { touch, wait } = await fingers();
  const before = await cards();
  const [from, to] = [await pointOn('甲'), await pointOn('乙')];
  const carry = async (end: 'touchCancel' | 'touchEnd') => {
    await touch('touchStart', from);
    // One that doesn't rest first moves the view.
    wait(250);
    await touch('touchMove', to);
    await touch(end);
    await rest();
  };
  await carry('touchCancel');
  expect(await cards()).toEqual(before);
  expect(await selectedTitles()).toEqual([]);
  // The same path with a normal end does move the card. Without this the cancelled one might have
  // passed because nothing was carried at all.
  await carry('touchEnd');
  expect((await nodeNamed('甲')).parent_id).toBe((await nodeNamed('乙')).id);
});

it('lets a finger that has opened the menu of a card take the card along, wherever that has gone', async () => {
  await page.setViewportSize({ width: 390, height: 844 });
  await show(['根', ['甲*'], ['乙']]);
  const { touch } = await fingers();
  const from = await pointOn('甲*');
  await touch('touchStart', from);
  await page.waitForFunction(() => canvasBench.calls.length > 0);
  await rest();
  const { x, y, w, h } = (await cards())['甲*']!;
  expect([x + w / 2, y + h / 2].map(Math.round)).not.toEqual(from.map(Math.round));
  // A shift of 8 pixels is still a finger at rest and leaves the menu open; at 40 pixels the menu
  // is left and the card goes along.
  await touch('touchMove', [from[0], from[1] + 8]);
  expect(await page.evaluate(() => canvasBench.calls.map(([name]) => name))).toEqual(['contextMenu']);
  await touch('touchMove', [from[0], from[1] + 40]);
  expect(await page.evaluate(() => canvasBench.calls.at(-1))).toEqual(['contextMenuLeft']);
  await rest();
  const to = await pointOn('乙');
  await touch('touchMove', to);
  const carried = (await cards())['甲*']!;
  expect(carried.h).toBeLessThan(100);
  // The finger lies no further right or down than the far edges of the carried card.
  expect([to[0] - carried.x <= carried.w, to[1] - carried.y <= carried.h]).toEqual([true, true]);
  await touch('touchEnd');
  await rest();
  expect((await nodeNamed('甲*')).parent_id).toBe((await nodeNamed('乙')).id);
});

it('lets a thumb read the map, however fast it swipes', async () => {
  await page.setViewportSize({ width: 390, height: 844 });
  await show(['根', ['甲*', ['甲1'], ['甲2']], ['乙', ['乙1']], ['丙']]);
  const { touch } = await fingers();
  await click('甲*');
  // Every node with its fields, in the order of the map, so that a changed parent or place in the
  // row shows up in the comparison.
  const order = () => page.evaluate(() => JSON.stringify([...canvasBench.ws.mm.mindmapState.nodes.values()]));
  const before = await order();
  const { x, y, w, h } = (await cards())['甲*']!;
  // From the card's text, from its buttons, and from a card beside it.
  for (const start of [y + h / 2, y + h - 27, (await pointOn('乙'))[1]]) {
    // Number of moves and the pause after each in milliseconds: a flick in two jumps of 100
    // pixels, up to a slow swipe in twenty of 10.
    for (const [steps, pause] of [
      [2, 0],
      [6, 16],
      [20, 30],
    ] as const) {
      // Keeps the start on the screen, which is 844 high, also when the card reaches below it.
      const from: [number, number] = [x + w / 2, Math.min(start, 800)];
      const { panX, panY } = await view();
      await touch('touchStart', from);
      for (let step = 1; step <= steps; step++) {
        await touch('touchMove', [from[0] + 2, from[1] - (200 * step) / steps]);
        await page.waitForTimeout(pause);
      }
      await touch('touchEnd');
      // The view follows by the whole way of the finger, so nothing may be lost before the swipe
      // is recognised.
      expect([(await view()).panX - panX, (await view()).panY - panY].map(Math.round)).toEqual([2, -200]);
      // The starting points were measured once, so the view has to be back before the next swipe.
      await setView({ zoom: 1, panX, panY });
    }
  }
  expect(await order()).toBe(before);
  expect(await page.evaluate(() => [canvasBench.calls, canvasBench.engine.selectedText()])).toEqual([
    [],
    null,
  ]);
});

it('is sharp on a fine screen, and takes fingers', async () => {
  // Pixel density and touch are set when a browser context is made, so the page that was prepared
  // for this test can't be used.
  await page.close();
  const context = await canvas.browser.newContext({
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    hasTouch: true,
  });
  await usePage(await context.newPage(), canvas.url);
  await show(['根', ['甲*']]);
  const [width, height] = await page.evaluate(() => {
    const { width, height } = canvasBench.engine.canvas;
    return [width, height];
  });
  // The canvas counts device pixels: 390 wide at a density of 2.
  expect(width).toBe(780);
  // The buttons below the map cover nothing of it.
  expect(height! / 2).toBe((await page.locator('.quick-actions').boundingBox())!.y);

  const { touch } = await fingers();
  // Takes the calls out as it reads them, so each answer covers only what happened since the last
  // one.
  const calls = () => page.evaluate(() => canvasBench.calls.splice(0).map(([name]) => name));

  const [x, y] = await pointOn('根');
  await touch('touchStart', [x, y]);
  // A finger that has slid 11 pixels no longer asks for the menu, however long it rests
  // afterwards.
  await touch('touchMove', [x + 11, y]);
  await page.waitForTimeout(650);
  await touch('touchEnd');
  expect(await calls()).toEqual([]);
  await rest();

  await touch('touchStart', [x, y]);
  await page.waitForFunction(() => canvasBench.calls.length > 0);
  await touch('touchEnd');
  expect(await calls()).toEqual(['contextMenu']);
  expect(await selectedTitles()).toEqual(['根']);
  await rest();

  // Two taps 10 pixels apart still count as one double tap.
  for (const shift of [0, 10]) {
    await touch('touchStart', [x + shift, y]);
    await touch('touchEnd');
  }
  await page.waitForFunction(() => canvasBench.calls.length > 0);
  expect(await calls()).toEqual(['doubleClick']);

  await setView({ zoom: 1, panX: 0, panY: 0 });
  await touch('touchStart', [100, 400], [200, 400]);
  await touch('touchMove', [60, 410], [260, 410]);
  const { zoom, panX, panY } = await view();
  // The distance of the fingers grows from 100 to 200, so the zoom is 2. Their middle goes from
  // (150, 400) to (160, 410), and the point below it stays there: 160 - 2 * 150 = -140 and 410 - 2
  // * 400 = -390.
  expect([zoom, panX, panY].map(Math.round)).toEqual([2, -140, -390]);
  await touch('touchEnd');

  await page.click('[title="定位到根节点"]');
  await rest();
  const { x: left, y: top, w, h } = (await cards()).根!;
  // The height is in device pixels at a density of 2, so a quarter of it is the middle in page
  // pixels.
  expect([left + w / 2, top + h / 2].map(Math.round)).toEqual([195, Math.round(height! / 4)]);
  await context.close();
});
