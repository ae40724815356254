/** `POST /api/invoke`: one call of a channel as a request of its own, for programs and for browsers without a socket. */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { callChannel, type HandlerTable, hasChannel } from '../base/calls.ts';
import { errorMessage } from '../shared/errorMessage.ts';
import { log } from '../shared/log.ts';
import { sendError, sendJson } from './answers.ts';
import { parseCall } from './parseCall.ts';

const INVOKE_BODY_LIMIT = 32 * 1024 * 1024;

export async function handleInvoke(
  request: IncomingMessage,
  response: ServerResponse,
  channels: HandlerTable,
): Promise<void> {
  try {
    const body = await readRequestBody(request, INVOKE_BODY_LIMIT);
    const { channel, args } = (parseCall(body) ?? {}) as { channel?: unknown; args?: unknown };
    if (typeof channel !== 'string' || channel === '') return sendError(response, 400, '缺少 channel 参数');
    if (!hasChannel(channels, channel)) return sendError(response, 404, `未知通道: ${channel}`);
    const result = await callChannel(channels, channel, args);
    sendJson(response, 200, { ok: true, result: result ?? null });
  } catch (error) {
    log.error(`[Web] invoke failed: ${errorMessage(error)}`);
    sendJson(response, 200, { ok: false, error: errorMessage(error) });
  }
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
