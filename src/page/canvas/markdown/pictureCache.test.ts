/*
 * Checks how pictures and diagrams are loaded once and kept for painting. FakeImage records each
 * instance in `made`, so a test can count the loads and finish or fail one by hand through its
 * handlers. The list and the stub are renewed for each test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EVENTS_RESUMED } from '../../../bridge/webBridge.ts';
import { renderDiagram } from '../../diagrams/cache.ts';
import { setDiagramRenderer } from '../../diagrams/renderer.ts';
import { diagramPicture, loadCanvasImage, onCanvasImageLoaded } from './pictureCache.ts';

class FakeImage {
  static made: FakeImage[] = [];
  src = '';
  complete = false;
  naturalWidth = 0;
  onload = () => {};
  onerror = () => {};
  constructor() {
    FakeImage.made.push(this);
  }
  finish() {
    // The state is set before the handler runs, so whoever is told finds a finished picture.
    this.complete = true;
    this.naturalWidth = 10;
    this.onload();
  }
}
beforeEach(() => {
  FakeImage.made = [];
  vi.stubGlobal('Image', FakeImage);
});
afterEach(() => vi.unstubAllGlobals());

it('loads a picture once, tells when it is there, and tries a broken one again with the next connection', () => {
  const told = vi.fn();
  const stop = onCanvasImageLoaded(told);
  vi.stubGlobal('__QUORVANTILE_WEB__', true);
  const picture = loadCanvasImage('app-image://local/a.png#8x4');
  expect(FakeImage.made.map((image) => image.src)).toEqual(['/images/a.png#8x4']);
  FakeImage.made[0]!.finish();
  expect(told).toHaveBeenCalledTimes(1);
  // Both forms of the address lead to the same picture, so nothing is loaded twice.
  expect(loadCanvasImage('/images/a.png#8x4')).toBe(picture);

  loadCanvasImage('broken.png');
  FakeImage.made[1]!.onerror();
  expect(loadCanvasImage('broken.png')).toBeNull();
  expect(FakeImage.made).toHaveLength(2);
  window.dispatchEvent(new Event(EVENTS_RESUMED));
  // The failure and the resumed connection bring the count from 1 to 3.
  expect(told).toHaveBeenCalledTimes(3);
  expect(loadCanvasImage('broken.png')).not.toBeNull();
  stop();
});

it('shows the diagram as it was until its next lit step is loaded', async () => {
  setDiagramRenderer({ render: async () => ({ svg: '<svg><g id="A"/></svg>', diagramType: 'graph' }) });
  await renderDiagram('graph lit');
  const last = () => FakeImage.made.at(-1)!;
  // The first call has nothing to show yet, but it starts the load that `last` then picks up.
  expect(diagramPicture('graph lit', null)).toBeNull();
  const plain = last();
  plain.finish();
  expect(diagramPicture('graph lit', null)).toBe(plain);
  // The lit version has only begun to load, so the plain one stays.
  expect(diagramPicture('graph lit', { now: ['A'] })).toBe(plain);
  const lit = last();
  lit.finish();
  expect(diagramPicture('graph lit', { now: ['A'] })).toBe(lit);
  expect(diagramPicture('never drawn', null)).toBeNull();
});
