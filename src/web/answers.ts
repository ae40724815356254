/** The two forms in which the web server answers: a JSON object, and the bytes of a file. */
import { type FileHandle, open } from 'node:fs/promises';
import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';

export function sendJson(response: ServerResponse, status: number, value: unknown): void {
  sendJsonText(response, status, JSON.stringify(value));
}

export function sendJsonText(response: ServerResponse, status: number, body: string): void {
  response.writeHead(status, {
    'Content-Type': 'application/json; charset=utf-8',
    'Access-Control-Allow-Origin': '*',
  });
  response.end(body);
}

export function sendError(response: ServerResponse, status: number, error: string): void {
  sendJson(response, status, { ok: false, error });
}

interface OpenFile {
  path: string;
  handle: FileHandle;
  size: number;
}

/** Opens a regular file; fails for a folder as for a missing file. */
export async function openFile(path: string): Promise<OpenFile> {
  const handle = await open(path);
  const stats = await handle.stat();
  if (stats.isFile()) return { path, handle, size: stats.size };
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
  const length = range ? range.end - range.start + 1 : file.size;
  response.writeHead(range ? 206 : 200, { ...headers, 'Content-Length': length });
  if (request.method === 'HEAD') {
    response.end();
    await file.handle.close();
    return;
  }
  try {
    await pipeline(file.handle.createReadStream(range), response);
  } catch {
    // Players and browsers leave in the middle of a file all the time; the connection is closed by now.
  }
}
