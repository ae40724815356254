import { expect, it } from 'vitest';
import { rectsMeet, worldInView } from '../geometry.ts';
import { recoverIntoView } from './rescue.ts';

const size = { w: 1400, h: 900 };
const lost = { zoom: 5, panX: 100_000, panY: 0 };

it('shows a card also when the middle of the map is a gap', () => {
  const left = { x: 0, y: 0, w: 200, h: 60 };
  const right = { x: 1000, y: 10, w: 200, h: 60 };
  const far = { x: 0, y: 1000, w: 200, h: 60 };
  const found = recoverIntoView([left, right, far], lost, size)!;
  expect(found.zoom).toBe(5);
  expect(rectsMeet(left, worldInView(found, size)) || rectsMeet(right, worldInView(found, size))).toBe(true);
});

it('centres the whole map where that shows a card, and gives up without a place', () => {
  const boxes = [
    { x: 0, y: 0, w: 100, h: 100 },
    { x: 100, y: 0, w: 100, h: 100 },
  ];
  expect(recoverIntoView(boxes, { ...lost, zoom: 1 }, size)).toEqual({ zoom: 1, panX: 600, panY: 400 });
  expect(recoverIntoView([{ x: Number.NaN, y: 0, w: 1, h: 1 }], lost, size)).toBeNull();
});
