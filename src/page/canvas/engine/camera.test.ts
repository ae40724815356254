/*
 * Drives the camera through a world whose clock, view and cards are plain variables, so phases of
 * several hundred milliseconds pass without waiting. Each test gives the camera an order, lets
 * run() advance the clock, and then checks the view or the closed cards. Between runs some tests
 * change the cards or the view themselves, in place of the map or the user.
 */
import { expect, it } from 'vitest';
import type { Rect, View } from '../geometry.ts';
import { type CameraWorld, createCamera } from './camera.ts';

/** A view of 1096 × 896, whose free box is 1000 × 800, with two cards. */
function stage(cards: Record<string, Rect> = { a: rect(0, 0, 500, 400), b: rect(5000, 0, 500, 400) }) {
  let now = 0;
  let wantsFrame = false;
  let view: View = { zoom: 0.5, panX: 7, panY: 9 };
  const closed: string[] = [];
  const world: CameraWorld = {
    now: () => now,
    view: () => view,
    setView: (next) => {
      view = next;
    },
    size: () => ({ w: 1096, h: 896 }),
    // Looked up at each call, so a test that replaces or deletes an entry of cards changes what
    // the next step sees.
    cardRect: (id) => cards[id] ?? null,
    mapRect: () => rect(0, 0, 40_000, 400),
    collapseCard: (id) => closed.push(id),
    requestFrame: () => {
      wantsFrame = true;
    },
  };
  const camera = createCamera(world);
  /** Draws frames for so long, or until none is asked for. */
  const run = (ms: number) => {
    // The step at the end time itself is left out: run(520) makes its last one at 510 ms. Clearing
    // the flag before each step makes the result speak for the last step alone.
    for (const end = now + ms; now < end; now += 10) {
      wantsFrame = false;
      camera.step();
    }
    return wantsFrame;
  };
  return { camera, run, closed, cards, view: () => view, setView: world.setView };
}

function rect(x: number, y: number, w: number, h: number): Rect {
  return { x, y, w, h };
}

const middleOf = ({ x, y, w, h }: Rect, { zoom, panX, panY }: View) => [
  Math.round((x + w / 2) * zoom + panX),
  Math.round((y + h / 2) * zoom + panY),
];

it('goes from card to card and back to the first zoom, on the last card, which then closes', () => {
  const { camera, run, closed, cards, view } = stage();
  camera.setFitNode('a');
  expect(run(1000)).toBe(false);
  expect(view().zoom).toBeCloseTo(2);
  // The free box starts at (48, 40), so its middle is (48 + 500, 40 + 400).
  expect(middleOf(cards.a!, view())).toEqual([548, 440]);

  camera.setFitNode('b');
  // One step short of the pullback's 520 ms, already close to zoom 1; the next run completes it
  // and then the 900 ms focus.
  run(520);
  expect(view().zoom).toBeCloseTo(1);
  run(1000);
  expect(view().zoom).toBeCloseTo(2);

  camera.setFitNode(null);
  run(500);
  expect(closed).toEqual([]);
  expect(run(100)).toBe(false);
  expect(view().zoom).toBeCloseTo(0.5);
  expect(middleOf(cards.b!, view())).toEqual([548, 440]);
  expect(closed).toEqual(['b']);
});

it('keeps cards beside the panels that cover the view', () => {
  const { camera, run, cards, view } = stage();
  camera.setCovered({ left: 400, right: 100 });
  camera.setFitNode('a');
  run(1000);
  // The panels leave 1000 − 400 − 100 = 500, exactly the card's width.
  expect(view().zoom).toBeCloseTo(1);
  expect(middleOf(cards.a!, view())).toEqual([48 + 400 + 250, 440]);
  // The class opens again when its lecture ends.
  camera.setCovered({ left: 200, right: 0 });
  camera.setFitNode(null);
  run(600);
  expect(middleOf(cards.a!, view())).toEqual([48 + 200 + 400, 440]);
});

it('follows a card that grows, and pins one that is too tall to its top', () => {
  const { camera, run, cards, view } = stage();
  camera.setFitNode('a');
  run(1000);
  cards.a = rect(0, 0, 500, 2000);
  run(2000);
  // Fitting the height would need 800 / 2000 = 0.4, which the lower limit raises to 12 / 13.
  expect(view().zoom).toBeCloseTo(12 / 13);
  expect(view().panY).toBe(40);
});

it('gives way to the user, and goes on when it is asked to', () => {
  const { camera, run, closed, view, setView } = stage();
  camera.setFitNode('a');
  run(300);
  camera.yieldToUser();
  const users = { zoom: 1, panX: 0, panY: 0 };
  setView(users);
  run(500);
  // Identity, not equality: even an equal view set by the camera would fail here.
  expect(view()).toBe(users);
  expect(camera.holdsView()).toBe(true);
  camera.refocusPresentation();
  run(1000);
  expect(view().zoom).toBeCloseTo(2);

  camera.setFitNode(null);
  run(100);
  camera.yieldToUser();
  const stopped = view();
  run(600);
  expect(view()).toBe(stopped);
  // The interrupted way back still closes its card, in the first step after the user took over.
  expect(closed).toEqual(['a']);
  expect(camera.holdsView()).toBe(false);
});

it('forgets the way back of a lecture that ended during its overview', () => {
  const { camera, run, view, setView } = stage();
  camera.playbackOverview();
  run(900);
  expect(view().zoom).toBe(0.1);
  // Drops the remembered zoom of 0.5; otherwise the next presentation would keep it and return
  // there instead of to 1.5.
  camera.setFitNode(null);
  setView({ zoom: 1.5, panX: 0, panY: 0 });
  camera.setFitNode('a');
  run(1000);
  camera.setFitNode(null);
  run(600);
  expect(view().zoom).toBeCloseTo(1.5);
});

it('ends a phase whose card has gone', () => {
  const { camera, run, cards, view } = stage();
  camera.setFitNode('a');
  run(200);
  delete cards.a;
  const before = view();
  expect(run(100)).toBe(false);
  expect(view()).toBe(before);
});
