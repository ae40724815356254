/** `POST /api/invoke`: the channel table, for pages that run in a browser. */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { unpackBinary } from '../shared/api/binary.ts';
import { errorMessage } from '../shared/errorMessage.ts';
import { log } from '../shared/log.ts';
import { sendError, sendJson } from './answers.ts';
import { requireUploadedFile, takeUploadedJson } from './uploads.ts';

export type HandlerTable = Record<string, (...args: never[]) => unknown>;

const INVOKE_BODY_LIMIT = 32 * 1024 * 1024;

/** Answers for what only makes sense on the desktop: a phone must not close the computer's window. */
const WEB_CHANNEL_STUBS: HandlerTable = {
  'kb:openFileDialog': () => null,
  'kb:openFile': () => null,
  'window:minimize': () => null,
  'window:maximize': () => null,
  'window:unmaximize': () => null,
  'window:close': () => null,
  'window:isMaximized': () => false,
  'window:isFullScreen': () => false,
};

/** Channels that read a file of this computer: from the network they may name only what was uploaded. */
const ARGUMENT_CHECKS: Record<string, (...args: unknown[]) => Promise<void>> = {
  'kb:uploadDocument': requireUploadedFile,
  'review:readMaterial': requireUploadedFile,
};

export async function handleInvoke(
  request: IncomingMessage,
  response: ServerResponse,
  handlers: HandlerTable,
): Promise<void> {
  try {
    const call = await readCall(request);
    const channel = call?.channel;
    if (typeof channel !== 'string' || channel === '') return sendError(response, 400, '缺少 channel 参数');

    const handler = entry(WEB_CHANNEL_STUBS, channel) ?? entry(handlers, channel);
    if (!handler) return sendError(response, 404, `未知通道: ${channel}`);

    const args = Array.isArray(call?.args) ? (unpackBinary(call.args) as never[]) : [];
    await entry(ARGUMENT_CHECKS, channel)?.(...args);
    sendJson(response, 200, { ok: true, result: (await handler(...args)) ?? null });
  } catch (error) {
    log.error(`[Web] invoke failed: ${errorMessage(error)}`);
    sendJson(response, 200, { ok: false, error: errorMessage(error) });
  }
}

interface Call {
  channel?: unknown;
  args?: unknown;
  /** The path of an uploaded file that holds the call itself, which was too long for a request. */
  uploaded?: unknown;
}

async function readCall(request: IncomingMessage): Promise<Call | null> {
  const body = await readRequestBody(request, INVOKE_BODY_LIMIT);
  const call = JSON.parse(body.toString('utf8')) as Call | null;
  return call?.uploaded === undefined ? call : takeUploadedJson(call.uploaded);
}

/** Only what the table itself holds: every object also has a "constructor". */
function entry<T>(table: Record<string, T>, name: string): T | undefined {
  return Object.hasOwn(table, name) ? table[name] : undefined;
}

async function readRequestBody(request: IncomingMessage, limit: number): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request) {
    size += chunk.length;
    if (size > limit) {
      request.destroy();
      throw new Error('请求体过大');
    }
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}
