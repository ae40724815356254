import { render } from 'solid-js/web';
import { beforeEach, expect, it, vi } from 'vitest';
import { eventually } from '../../shared/eventually.fixture.ts';
import type { CanvasEngine } from '../canvas/engine/CanvasEngine.ts';
import { createCanvasViewStore } from '../canvas/stores.ts';
import { buttonNamed } from '../ui/hands.fixture.ts';
import { createCardAnimations } from './cardAnimations.tsx';

/** What the page is pressed with. */
const fingers = vi.hoisted(() => {
  const query = Object.assign(new EventTarget(), { matches: false });
  vi.stubGlobal('matchMedia', () => query);
  return query;
});

const generateSlideAnimation = vi.fn();
const cv = createCanvasViewStore();
let animate: ReturnType<typeof createCardAnimations>['animate'];

beforeEach(() => {
  vi.stubGlobal('desktopAPI', { ai: { generateSlideAnimation } });
  const engine = { onFrame: () => () => {} } as unknown as CanvasEngine;
  const dispose = render(() => {
    const animations = createCardAnimations(cv, () => engine);
    animate = animations.animate;
    return <animations.AnimationNote />;
  }, document.body);
  return () => {
    dispose();
    vi.unstubAllGlobals();
  };
});

it('says at the card why there is no animation, until the user goes on', async () => {
  generateSlideAnimation.mockRejectedValueOnce(new Error('欠费'));
  await animate('1', 0);
  expect(document.body.textContent).toBe('欠费');
  cv.selectNode('2');
  expect(document.body.textContent).toBe('');
  generateSlideAnimation.mockResolvedValueOnce({ ready: false, reason: '一张图就够' });
  await animate('1', 0);
  expect(document.body.textContent).toBe('一张图就够');
  generateSlideAnimation.mockResolvedValueOnce({ ready: true, html: '<p>' });
  await animate('1', 0);
  expect(document.body.textContent).toBe('');
});

it('pays for none that a finger has asked for by a slip', async () => {
  fingers.matches = true;
  generateSlideAnimation.mockClear().mockResolvedValue({ ready: true, html: '<p>' });
  await animate('1', 0);
  buttonNamed('取消').click();
  await animate('1', 0);
  expect(generateSlideAnimation).not.toHaveBeenCalled();
  buttonNamed('做动画').click();
  expect(generateSlideAnimation).toHaveBeenCalledOnce();
});

it('asks in the place where it has said why there is no animation', async () => {
  fingers.matches = true;
  generateSlideAnimation.mockRejectedValueOnce(new Error('欠费'));
  await animate('2', 0);
  buttonNamed('做动画').click();
  await eventually(() => expect(document.body.textContent).toBe('欠费'));
  await animate('2', 0);
  expect(document.body.textContent).toBe('给这一页做一段动画？做动画取消');
});
