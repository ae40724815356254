import { expect, it, vi } from 'vitest';
import { diagramPicture, loadCanvasImage, onCanvasImageLoaded } from './pictureCache.ts';

const web = vi.hoisted(() => ({ mode: false }));
vi.mock('../../../bridge/webBridge.ts', () => ({
  isWebMode: () => web.mode,
  appImageUrlToWeb: (url: string) => url.replace('app-image://local/', '/images/'),
}));
vi.mock('../../diagrams/highlight.ts', () => ({
  highlightedDiagramDataUrl: (code: string, lit: { now: string[] } | null) => `data:${code}${lit?.now ?? ''}`,
}));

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
    this.complete = true;
    this.naturalWidth = 10;
    this.onload();
  }
}
vi.stubGlobal('Image', FakeImage);

it('loads a picture once, tells when it is there, and does not try a broken one again', () => {
  const told = vi.fn();
  const stop = onCanvasImageLoaded(told);
  web.mode = true;
  const picture = loadCanvasImage('app-image://local/a.png#8x4');
  web.mode = false;
  expect(FakeImage.made.map((image) => image.src)).toEqual(['/images/a.png#8x4']);
  FakeImage.made[0]!.finish();
  expect(told).toHaveBeenCalledTimes(1);
  expect(loadCanvasImage('/images/a.png#8x4')).toBe(picture);

  loadCanvasImage('broken.png');
  FakeImage.made[1]!.onerror();
  expect(loadCanvasImage('broken.png')).toBeNull();
  expect(FakeImage.made).toHaveLength(2);
  stop();
});

it('shows the diagram as it was until its next lit step is loaded', () => {
  const last = () => FakeImage.made.at(-1)!;
  expect(diagramPicture('graph', null)).toBeNull();
  const plain = last();
  plain.finish();
  expect(diagramPicture('graph', null)).toBe(plain);
  expect(diagramPicture('graph', { now: ['A'] })).toBe(plain);
  const lit = last();
  lit.finish();
  expect(diagramPicture('graph', { now: ['A'] })).toBe(lit);
  expect(diagramPicture('other', null)).toBeNull();
});
