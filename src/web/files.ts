/** The routes that serve files: pasted images, narration audio, the Android app and the page itself. */
import { existsSync } from 'node:fs';
import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from 'node:http';
import { join } from 'node:path';
import { imagePath } from '../base/images.ts';
import { resolveInside, userDataPath } from '../base/paths.ts';
import { FIRST_ANSWERS_PATH } from '../shared/api/messages.ts';
import { log } from '../shared/log.ts';
import { androidShellPath } from './addresses.ts';
import { type ByteRange, type OpenFile, openFile, sendError, sendFile } from './answers.ts';
import { mimeType } from './mimeType.ts';

const TTS_FILE_PATTERN = /^[0-9a-f]{40}\.wav$/;

export async function serveImage(
  request: IncomingMessage,
  response: ServerResponse,
  name: string,
): Promise<void> {
  try {
    const path = imagePath(decodeURIComponent(name));
    if (path === null) return sendError(response, 403, 'Forbidden');
    if (!existsSync(path)) return sendError(response, 404, 'Not Found');
    await sendFile(request, response, await openFile(path), {
      'Content-Type': mimeType(path),
      'Cache-Control': 'public, max-age=86400',
    });
  } catch (error) {
    log.error('[Web] serveImage failed:', error);
    sendError(response, 500, 'Internal error');
  }
}

export async function serveTtsAudio(
  request: IncomingMessage,
  response: ServerResponse,
  encodedName: string,
): Promise<void> {
  const name = decodeURIComponent(encodedName);
  if (!TTS_FILE_PATTERN.test(name)) return sendError(response, 403, 'Forbidden');

  const file = await openFile(userDataPath('tts-cache', name)).catch((error) => {
    log.warn('[Web] serveTtsAudio failed:', name, error);
    return null;
  });
  if (!file) return sendError(response, 404, 'Not Found');

  await sendSound(request, response, file, {
    'Content-Type': 'audio/wav',
    'Cache-Control': 'no-cache',
    'Access-Control-Allow-Origin': '*',
  });
}

/** iPhones play only what they can fetch in parts. */
async function sendSound(
  request: IncomingMessage,
  response: ServerResponse,
  file: OpenFile,
  fileHeaders: OutgoingHttpHeaders,
): Promise<void> {
  const headers = { ...fileHeaders, 'Accept-Ranges': 'bytes' };
  const range = parseRange(request.headers.range, file.size);
  if (range === 'unsatisfiable') {
    await file.handle.close();
    response.writeHead(416, { ...headers, 'Content-Range': `bytes */${file.size}` }).end();
    return;
  }
  if (!range) return sendFile(request, response, file, headers);
  const covered = `bytes ${range.start}-${range.end}/${file.size}`;
  await sendFile(request, response, file, { ...headers, 'Content-Range': covered }, range);
}

/** The part of a file that a `Range` header asks for; null when the whole file is meant. */
function parseRange(header: string | undefined, size: number): ByteRange | 'unsatisfiable' | null {
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (!first && !last) return null;
  const start = first ? Number(first) : size - Number(last);
  const end = first && last ? Number(last) : size - 1;
  return start < 0 || start > end || end >= size ? 'unsatisfiable' : { start, end };
}

export async function serveAndroidApk(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const file = await openFile(androidShellPath()).catch((error) => {
    log.warn('[Web] serveAndroidApk failed:', error);
    return null;
  });
  if (!file) return sendError(response, 404, '这台机器上没有构建安卓外壳');
  await sendFile(request, response, file, {
    'Content-Type': 'application/vnd.android.package-archive',
    'Content-Disposition': 'attachment; filename="quorvantile-shell.apk"',
    'Cache-Control': 'no-cache',
    'Access-Control-Allow-Origin': '*',
  });
}

export function hasBuiltRenderer(folder: string): boolean {
  return existsSync(join(folder, 'index.html'));
}

const FOR_EVER = 'public, max-age=31536000, immutable';

/** As the build names the code and styles of the page: another content has another name. */
function isNamedByContent(path: string): boolean {
  return /[\\/]assets[\\/][^\\/]+-[\w-]{8}\.\w+$/.test(path);
}

/** Serves a file of the page; every address that names none gets the page's entry file. */
export async function serveRendererFile(
  request: IncomingMessage,
  response: ServerResponse,
  folder: string,
  pathname: string,
): Promise<void> {
  try {
    const path = resolveInside(folder, decodeURIComponent(pathname));
    const named = path && (await openFile(path).catch(() => null));
    const file = named || (await openFile(join(folder, 'index.html')));
    const isPage = file.path.endsWith('index.html');
    const type = mimeType(file.path);
    const send = type.startsWith('audio/') ? sendSound : sendFile;
    await send(request, response, file, {
      'Content-Type': type,
      'Cache-Control': isPage ? 'no-cache' : isNamedByContent(file.path) ? FOR_EVER : 'public, max-age=3600',
      ...(isPage && { Link: `<${FIRST_ANSWERS_PATH}>; rel=preload; as=fetch; crossorigin=anonymous` }),
      // A foreign site that shows the page in a frame could have people press buttons that they don't see.
      'Content-Security-Policy': "frame-ancestors 'none'",
    });
  } catch (error) {
    log.error('[Web] serveRendererFile failed:', error);
    sendError(response, 500, 'Internal error');
  }
}
