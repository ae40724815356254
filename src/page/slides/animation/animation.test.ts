import { afterEach, expect, it, vi } from 'vitest';
import type { SlideAnimationResult } from '../../../shared/records/slideAnimation.ts';
import { createPlayhead } from './playhead.ts';
import { injectAnimBridge, parseAnimFrameMessage } from './protocol.ts';
import {
  fetchSlideAnimation,
  isSlideAnimationReady,
  requestSlideAnimation,
  slideAnimationState,
} from './state.ts';
import { animationTimeline } from './timeline.ts';

afterEach(() => vi.unstubAllGlobals());

it.each([
  ['<html><header>h</header><HEAD lang="x"><title>t</title>', '<html><header>h</header><HEAD lang="x">'],
  ['<!doctype html><header>h</header><body class="b">', '<!doctype html><header>h</header>'],
  ['<p>only</p>', ''],
])('puts the bridge ahead of the scripts of %s', (html, before) => {
  const bridged = injectAnimBridge(html);
  expect(bridged.startsWith(`${before}<script>`)).toBe(true);
  expect(bridged.endsWith(`</script>${html.slice(before.length)}`)).toBe(true);
  expect(injectAnimBridge(bridged)).toBe(bridged);
});

it.each([
  [
    { __qo: 'qo-anim-ready', duration: 3 },
    { kind: 'ready', duration: 3 },
  ],
  [{ __qo: 'qo-anim-ready', duration: 0 }, { kind: 'broken' }],
  [{ __qo: 'qo-anim-ready', duration: '3' }, { kind: 'broken' }],
  [{ __qo: 'qo-anim-broken' }, { kind: 'broken' }],
  [{ __qo: 'other' }, null],
  ['text', null],
  [null, null],
])('reads the message %j', (message, meaning) => expect(parseAnimFrameMessage(message)).toEqual(meaning));

it('takes its times from the narration', () => {
  const step = { say: '一二三四五六七八九十', light: [] };
  const slide = { title: '', body: '', narration: '', steps: [step, step] };
  expect(animationTimeline(slide)).toEqual({ starts: [0, 3], durations: [3, 3], total: 6 });
  expect(animationTimeline({ ...slide, steps: [] })).toBeNull();
});

it('follows the lecture step by step, and runs on its own without one', () => {
  const timeAfter = createPlayhead({ starts: [0, 3], durations: [3, 4], total: 7 });
  const clock = { step: 0, voice: true, paused: false, rate: 1.5 };
  expect(timeAfter(1, clock)).toBe(1.5);
  expect(timeAfter(1, { ...clock, paused: true })).toBe(1.5);
  expect(timeAfter(9, clock)).toBe(3);
  expect(timeAfter(1, { ...clock, step: 1 })).toBe(4.5);
  expect(timeAfter(0, { ...clock, step: 0, voice: false })).toBe(3);
  expect(timeAfter(0, { ...clock, step: 5, voice: false })).toBe(7);
  expect([timeAfter(5, null), timeAfter(5, null)]).toEqual([5, 3]);
});

it('asks for a stored animation once, again after a failure, and never over a newer one', async () => {
  let answer: (result: SlideAnimationResult | null) => void = () => {};
  const getSlideAnimation = vi
    .fn()
    .mockRejectedValueOnce(new Error('断了'))
    .mockImplementation(() => new Promise((resolve) => (answer = resolve)));
  const generateSlideAnimation = vi.fn(async () => ({ ready: true, html: '新' }));
  vi.stubGlobal('desktopAPI', { ai: { getSlideAnimation, generateSlideAnimation } });

  await fetchSlideAnimation(1, 0);
  const fetching = fetchSlideAnimation(1, 0);
  await fetchSlideAnimation(1, 0);
  expect(getSlideAnimation).toHaveBeenCalledTimes(2);

  await Promise.all([requestSlideAnimation(1, 0), requestSlideAnimation(1, 0)]);
  expect(generateSlideAnimation).toHaveBeenCalledTimes(1);
  answer({ ready: true, html: '旧' });
  await fetching;
  expect(slideAnimationState(1, 0)).toEqual({ pending: false, result: { ready: true, html: '新' } });

  generateSlideAnimation.mockRejectedValueOnce(new Error(''));
  await requestSlideAnimation(1, 0);
  expect(isSlideAnimationReady(1, 0)).toBe(false);
  expect(slideAnimationState(1, 0).result).toMatchObject({
    reason: '这次没做出动画，再点一次「动画演示」重试',
  });
});
