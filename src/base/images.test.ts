import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { ensureImagesFolder, imagesFolder, readImage, savePastedImage } from './images.ts';
import { setUserDataFolder } from './paths.ts';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quorvantile-images-'));
  setUserDataFolder(folder);
});
afterEach(() => rmSync(folder, { recursive: true }));

const bytes = (...parts: (string | Iterable<number>)[]) =>
  Buffer.concat(
    parts.map((part) => (typeof part === 'string' ? Buffer.from(part, 'latin1') : Uint8Array.from(part))),
  );
const PNG = bytes(
  '\x89PNG\r\n\x1a\n',
  [0, 0, 0, 13],
  'IHDR',
  [0, 0, 2, 128, 0, 0, 1, 224, 8, 6, 0, 0, 0, 0, 0, 0, 0],
);
const GIF = bytes('GIF89a', [64, 1, 240, 0, 0, 0, 0]);
const WEBP = bytes('RIFF', [22, 0, 0, 0], 'WEBPVP8X', [10, 0, 0, 0, 0, 0, 0, 0], [99, 0, 0, 49, 0, 0]);
const SIZE = bytes([0xff, 0xc0, 0, 11, 8, 0, 100, 0, 200, 1, 1, 17, 0], [0xff, 0xd9]);
const JPEG = bytes([0xff, 0xd8, 0xff, 0xe0, 0, 16], 'JFIF\0', [1, 1, 0, 0, 1, 0, 1, 0, 0], SIZE);
/** The same, with the mark of a camera that was held upright. */
const TURNED = bytes(
  [0xff, 0xd8, 0xff, 0xe1, 0, 34],
  'Exif\0\0MM',
  [0, 42, 0, 0, 0, 8, 0, 1, 0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0],
  SIZE,
);

it.each([
  ['image/png', PNG, 'png', 640, 480],
  ['IMAGE/PNG', PNG, 'png', 640, 480],
  ['image/gif', GIF, 'gif', 320, 240],
  ['image/webp', WEBP, 'webp', 100, 50],
  ['image/jpg', JPEG, 'jpg', 200, 100],
  ['image/jpeg', TURNED, 'jpg', 100, 200],
  ['image/png', Buffer.from('no picture'), 'png', 800, 600],
])('stores a pasted %s and tells its size', async (type, content, extension, width, height) => {
  const picture = savePastedImage(new Uint8Array(content), type);
  expect(picture).toMatchObject({ width, height });
  expect(picture.fileName).toMatch(new RegExp(`^[0-9a-f-]{36}\\.${extension}$`));
  expect(picture.url).toBe(`app-image://local/${picture.fileName}#${width}x${height}`);
  expect((await readImage(picture.url)).body).toEqual(content);
});

it('stores nothing of another type', () => {
  expect(() => savePastedImage(PNG, 'image/svg+xml')).toThrow('Unsupported image type: image/svg+xml');
  expect(readdirSync(folder)).toEqual([]);
});

it('answers only for pictures of its own folder', async () => {
  ensureImagesFolder();
  writeFileSync(join(folder, 'secret.png'), 'x');
  writeFileSync(join(imagesFolder(), 'A B.PNG'), 'picture');
  const answers = [
    ['A%20B.PNG', 200, 'image/png'],
    ['deep/er/A%20B.PNG', 200, 'image/png'],
    ['secret.png', 404, undefined],
    ['..%2Fsecret.png', 404, undefined],
    ['%2E%2E', 404, undefined],
    ['x%2F..', 403, undefined],
    ['%E0%A4%A', 404, undefined],
    ['', 404, undefined],
  ] as const;
  for (const [name, status, contentType] of answers) {
    const answer = await readImage(`app-image://local/${name}`);
    expect([name, answer.status, answer.contentType]).toEqual([name, status, contentType]);
  }
});
