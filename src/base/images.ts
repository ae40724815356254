/** Pictures that the user pastes into slides: files in one folder, shown in the window and in browsers. */
import { randomUUID } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { imageSize } from 'image-size';
import type { PastedImage, StoredPicture } from '../shared/records/system.ts';
import { resolveInside, userDataPath } from './paths.ts';

/** What stands behind an address of the page: a file, a picture, or the reason why there is none. */
export interface FileAnswer {
  status: number;
  body: Uint8Array | string;
  contentType?: string;
}

const MIME_EXTENSIONS = new Map([
  ['image/png', 'png'],
  ['image/jpeg', 'jpg'],
  ['image/jpg', 'jpg'],
  ['image/gif', 'gif'],
  ['image/webp', 'webp'],
]);

const EXTENSION_MIMES = new Map([
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.gif', 'image/gif'],
  ['.webp', 'image/webp'],
]);

/** The space a picture gets on the canvas when its own size can't be read. */
const UNKNOWN_SIZE = { width: 800, height: 600 };

export function imagesFolder(): string {
  return userDataPath('images');
}

export function ensureImagesFolder(): void {
  mkdirSync(imagesFolder(), { recursive: true });
}

export function savePastedImage(bytes: Uint8Array, mimeType: string): PastedImage {
  const extension = MIME_EXTENSIONS.get(String(mimeType).toLowerCase());
  if (!extension) throw new Error(`Unsupported image type: ${mimeType}`);
  const content = Buffer.from(bytes);
  ensureImagesFolder();
  const fileName = `${randomUUID()}.${extension}`;
  writeFileSync(join(imagesFolder(), fileName), content);
  const { width, height } = readSize(content);
  return { fileName, url: `app-image://local/${fileName}#${width}x${height}`, width, height };
}

/** The size as the picture is shown: a photo of a phone held upright is stored lying on its side. */
function readSize(content: Buffer): { width: number; height: number } {
  try {
    const { width, height, orientation = 1 } = imageSize(content);
    if (width <= 0 || height <= 0) return UNKNOWN_SIZE;
    return orientation >= 5 ? { width: height, height: width } : { width, height };
  } catch {
    return UNKNOWN_SIZE;
  }
}

/** The file that a requested name means: only its last part counts. Null for a name that leads out of the folder. */
export function imagePath(name: string): string | null {
  return resolveInside(imagesFolder(), basename(name));
}

export async function readPicture(name: string): Promise<StoredPicture | null> {
  const path = imagePath(name);
  const type = EXTENSION_MIMES.get(extname(name).toLowerCase());
  const bytes = path && type ? await readFile(path).catch(() => null) : null;
  return bytes && { name, type: type!, data: bytes.toString('base64') };
}

/** Answers a request for an `app-image` address. */
export async function readImage(url: string): Promise<FileAnswer> {
  try {
    const name = basename(decodeURIComponent(new URL(url).pathname));
    const path = name === '' ? null : imagePath(name);
    if (name !== '' && path === null) return { status: 403, body: 'Forbidden' };
    const contentType = EXTENSION_MIMES.get(extname(name).toLowerCase()) ?? 'application/octet-stream';
    return { status: 200, body: await readFile(path!), contentType };
  } catch {
    return { status: 404, body: 'Not Found' };
  }
}
