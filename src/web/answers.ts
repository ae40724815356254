/** The two forms in which the web server answers: a JSON object, and the bytes of a file. */
import { type FileHandle, open } from 'node:fs/promises';
import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';
import { constants, createGzip } from 'node:zlib';

/** Bytes. What is shorter fits into a packet or two as it is. */
const WORTH_PACKING = 2000;
/** Also when it is sent as it is: a cache must not hand packed bytes to a browser that can't read them. */
const VARIES = { Vary: 'Accept-Encoding' };
const PACKED = { ...VARIES, 'Content-Encoding': 'gzip' };

function takesPacked({ headers }: IncomingMessage): boolean {
  return /\bgzip\b/.test(String(headers['accept-encoding']));
}

export function sendJson(response: ServerResponse, status: number, value: unknown): void {
  sendJsonText(response, status, JSON.stringify(value));
}

export function sendJsonText(response: ServerResponse, status: number, text: string): void {
  const packs = text.length > WORTH_PACKING && takesPacked(response.req);
  response.writeHead(status, {
    'Content-Type': 'application/json; charset=utf-8',
    'Access-Control-Allow-Origin': '*',
    ...(packs && PACKED),
  });
  if (!packs) {
    response.end(text);
    return;
  }
  // A whole map can come to 30 MB, and somebody waits for it.
  const gzip = createGzip({ level: constants.Z_BEST_SPEED, chunkSize: 256 * 1024 });
  pipeline(gzip, response).catch(ignoreLeaving);
  gzip.end(text);
}

export function sendError(response: ServerResponse, status: number, error: string): void {
  sendJson(response, status, { ok: false, error });
}

export interface OpenFile {
  path: string;
  handle: FileHandle;
  size: number;
  /** Changes with the content. */
  tag: string;
}

/** Opens a regular file; fails for a folder as for a missing file. */
export async function openFile(path: string): Promise<OpenFile> {
  const handle = await open(path);
  const stats = await handle.stat();
  const { size, mtimeMs } = stats;
  if (stats.isFile()) return { path, handle, size, tag: `W/"${size}-${mtimeMs}"` };
  await handle.close();
  throw new Error(`Not a file: ${path}`);
}

export interface ByteRange {
  start: number;
  /** The last byte, included. */
  end: number;
}

/** Answers with a file, or with a part of it; a HEAD request gets the head alone. */
export async function sendFile(
  request: IncomingMessage,
  response: ServerResponse,
  file: OpenFile,
  headers: OutgoingHttpHeaders,
  range?: ByteRange,
): Promise<void> {
  const isKnown = request.headers['if-none-match']?.includes(file.tag);
  const isText = /^text|javascript|json|svg/.test(String(headers['Content-Type']));
  const packs = isText && !range && file.size > WORTH_PACKING && takesPacked(request);
  const length = range ? range.end - range.start + 1 : file.size;
  response.writeHead(isKnown ? 304 : range ? 206 : 200, {
    ...headers,
    ...(packs ? PACKED : { ...VARIES, 'Content-Length': length }),
    ETag: file.tag,
  });
  if (isKnown || request.method === 'HEAD') {
    response.end();
    await file.handle.close();
    return;
  }
  const content = file.handle.createReadStream(range);
  await (packs ? pipeline(content, createGzip(), response) : pipeline(content, response)).catch(
    ignoreLeaving,
  );
}

/** Players and browsers leave in the middle of an answer all the time; the connection is closed by now. */
function ignoreLeaving(): void {}
