/** Documents that a browser uploads: the counterpart of the desktop's file dialog. */
import { randomUUID } from 'node:crypto';
import { readdirSync, readFileSync, realpathSync, statSync, unlinkSync } from 'node:fs';
import { rm, writeFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { basename, dirname, extname, join } from 'node:path';
import { userDataDir } from '../base/paths.ts';
import { followMovedFile, listDocumentPaths } from '../db/knowledge/documents.ts';
import { failureMessage } from '../db/storageFailure.ts';
import type { PageMessage } from '../shared/api/messages.ts';
import { errorMessage } from '../shared/errorMessage.ts';
import { log } from '../shared/log.ts';
import type { PickedFile } from '../shared/records/system.ts';
import { sendError, sendJson } from './answers.ts';
import { cutToBytes } from './cutToBytes.ts';
import { parseCall } from './parseCall.ts';

const UPLOAD_BODY_LIMIT = 512 * 1024 * 1024;
/** A call is read as one text, and may be stored and told to every page as such. */
const CALL_LIMIT = 64 * 1024 * 1024;
const STALE_AFTER_MS = 24 * 60 * 60 * 1000;
/** What file systems allow for one name. */
const FILE_NAME_BYTES = 255;
/** What Windows allows in no name. */
const FORBIDDEN_CHARACTERS = /[<>:"|?*\\\p{Cc}]/gu;
/** Begins the name of every upload, and tells it from all others whatever system has written the path. */
const UPLOAD_ID = /(?<=^|[\\/])\d{13}-[0-9a-f]{8}-/;

function webUploadsDir(): string {
  return userDataDir('web-uploads');
}

export async function handleFileUpload(request: IncomingMessage, response: ServerResponse): Promise<void> {
  try {
    // A name that was sent twice comes with a comma between; one within a name is encoded.
    const [sentName = ''] = String(request.headers['x-file-name'] ?? '').split(',');
    const filename = basename(decodeURIComponent(sentName)) || 'file';
    const filepath = join(webUploadsDir(), storedName(filename));
    const picked: PickedFile = {
      filepath,
      filename,
      file_type: extname(filename).slice(1).toLowerCase(),
      file_size: await storeBody(request, filepath),
    };
    sendJson(response, 200, picked);
  } catch (error) {
    log.error(`[Web] file upload failed: ${errorMessage(error)}`);
    sendError(response, 400, failureMessage(error));
  }
}

/** A name of its own for every upload, fit for every system. Long titles lose their end, never their extension. */
function storedName(filename: string): string {
  const name = filename.replace(FORBIDDEN_CHARACTERS, '_');
  const extension = extname(name);
  const prefix = `${Date.now()}-${randomUUID().slice(0, 8)}-`;
  const room = FILE_NAME_BYTES - Buffer.byteLength(prefix + extension);
  return prefix + cutToBytes(basename(name, extension), room) + extension;
}

/** Writes the body as it arrives, so that a large book needs no memory, and returns its size. */
async function storeBody(request: IncomingMessage, filepath: string): Promise<number> {
  if (Number(request.headers['content-length']) > UPLOAD_BODY_LIMIT) throw new Error('请求体过大');
  let size = 0;
  async function* counted() {
    // The connection must survive a failure, or the browser would never learn the reason.
    for await (const chunk of request.iterator({ destroyOnReturn: false })) {
      size += chunk.length;
      if (size > UPLOAD_BODY_LIMIT) throw new Error('请求体过大');
      yield chunk;
    }
  }
  try {
    await writeFile(filepath, counted(), { flag: 'wx' });
  } catch (error) {
    await rm(filepath, { force: true });
    throw error;
  }
  return size;
}

/** Refuses a call whose `filepath` is not a file that a browser uploaded. */
export function requireUploadedFile(input: unknown): void {
  const filepath = (input as { filepath?: unknown } | null | undefined)?.filepath;
  if (typeof filepath !== 'string' || !isUpload(filepath)) throw new Error('只能读取从网页上传的文件');
}

/** Reads a call that went up as a file, which nobody needs afterwards. At once, so that no later call overtakes it. */
export function takeUploadedCall(filepath: string): PageMessage {
  requireUploadedFile({ filepath });
  const content = statSync(filepath).size > CALL_LIMIT ? null : readFileSync(filepath);
  unlinkSync(filepath);
  if (!content) throw new Error('请求体过大');
  return parseCall(content) as PageMessage;
}

function isUpload(filepath: string): boolean {
  try {
    const path = realpathSync(filepath);
    return dirname(path) === realpathSync(webUploadsDir()) && statSync(path).isFile();
  } catch {
    return false;
  }
}

/**
 * Removes uploads of earlier days that no document stands on: a document is read from its file again and again. Those
 * that came with the data folder from another place or computer are found again here.
 */
export function cleanStaleUploads(): void {
  try {
    const folder = webUploadsDir();
    const documents = new Map(listDocumentPaths().map((path) => [uploadId(path), path]));
    for (const name of readdirSync(folder)) {
      const id = uploadId(name);
      if (!id) continue;
      const path = join(folder, name);
      const knownPath = documents.get(id);
      if (!knownPath) removeWhenStale(path);
      else if (knownPath !== path) followMovedFile(knownPath, path);
    }
  } catch (error) {
    log.error('[Web] cleanStaleUploads failed:', error);
  }
}

function uploadId(path: string): string | undefined {
  return UPLOAD_ID.exec(path)?.[0];
}

function removeWhenStale(path: string): void {
  try {
    if (statSync(path).mtimeMs < Date.now() - STALE_AFTER_MS) unlinkSync(path);
  } catch {
    // In use or gone already; the next start tries again.
  }
}
