/*
 * Checks the particle limit, the lifetimes and the burst's size, handing times to tick() instead
 * of waiting for them.
 */
import { expect, it } from 'vitest';
import { burstRect, CelebrationEffect } from './celebration.ts';

const rect = { x: 0, y: 0, w: 150, h: 70 };

it('bursts, never too much at once, and is over after a while', () => {
  const effect = new CelebrationEffect();
  effect.celebrate(rect, 'hit');
  expect(effect.particles).toHaveLength(22 + 12);
  for (let i = 0; i < 10; i++) effect.celebrate(rect, 'finish');
  expect(effect.particles).toHaveLength(700);
  let now = 1_000_000;
  // The first step after a pause is as short as any other.
  effect.tick(now);
  expect(effect.particles).toHaveLength(700);
  // Confetti lives 2.6 s at most; the limit of 10 s only stops the loop if tick() stays true.
  while (effect.tick(now) && now < 1_010_000) now += 16;
  expect(now - 1_000_000).toBeGreaterThan(2000);
  expect(now - 1_000_000).toBeLessThan(2700);
});

it('lets a ring go after 850 ms', () => {
  const effect = new CelebrationEffect();
  effect.flash('1');
  const started = effect.rings[0]!.started;
  expect([effect.tick(started + 840), effect.tick(started + 860)]).toEqual([true, false]);
});

it('has the same size on screen at every zoom', () => {
  // The screen point (500, 380) is (250, 190) in the world at zoom 2, and 150 × 70 shrinks to 75 ×
  // 35.
  expect(burstRect({ zoom: 2, panX: 0, panY: 0 }, { w: 1000, h: 1000 })).toEqual({
    x: 212.5,
    y: 172.5,
    w: 75,
    h: 35,
  });
});
