/** The recognitions that are open: pages name them by id, and every page hears what each understands. */
import { randomUUID } from 'node:crypto';
import { broadcast } from '../../base/events.ts';
import { errorMessage } from '../../shared/errorMessage.ts';
import { log } from '../../shared/log.ts';
import { withAdvice } from '../withAdvice.ts';
import { withinTime } from '../withinTime.ts';
import { withoutKeys } from '../withoutKeys.ts';
import type { AsrCredentials, AsrStream } from './provider.ts';
import { ASR_PROVIDER_LABELS, ASR_PROVIDERS } from './providers.ts';

const ASR_STREAM_OPEN_TIMEOUT_MS = 6000;
/** A page that was closed in the middle of a sentence says no more. */
const ASR_STREAM_IDLE_MS = 60_000;

interface OpenStream {
  session: AsrStream;
  idleTimer: NodeJS.Timeout;
}

const asrStreams = new Map<string, OpenStream>();

/** Answers the stream's id. */
export async function openAsrStream(credentials: AsrCredentials): Promise<string> {
  const { openStream } = ASR_PROVIDERS[credentials.provider];
  if (!openStream) throw new Error(`${ASR_PROVIDER_LABELS[credentials.provider]}没有流式语音识别接口`);
  const id = randomUUID();
  const handlers = {
    onText: (committed: string, partial: string) => {
      asrStreams.get(id)?.idleTimer.refresh();
      broadcast('asr:stream:result', { id, committed, partial });
    },
    onDied: (reason: string) => {
      const message = withAdvice(withoutKeys(reason, credentials));
      log.warn('[ASR] 流式会话中断:', message);
      forget(id);
      broadcast('asr:stream:died', { id, message });
    },
  };
  const session = await withinTime(ASR_STREAM_OPEN_TIMEOUT_MS, (signal) =>
    openStream(credentials, handlers, signal),
  ).catch((error) => {
    throw new Error(withAdvice(withoutKeys(errorMessage(error), credentials)));
  });
  asrStreams.set(id, {
    session,
    idleTimer: setTimeout(() => closeAsrStream(id), ASR_STREAM_IDLE_MS).unref(),
  });
  return id;
}

/** Sound for a stream that has ended is nobody's. */
export function pushAsrAudio(id: string, pcm: Uint8Array): void {
  const stream = asrStreams.get(id);
  stream?.session.push(pcm);
  stream?.idleTimer.refresh();
}

/** The whole text; empty for a stream that has ended. */
export async function finishAsrStream(id: string): Promise<string> {
  const text = await asrStreams.get(id)?.session.finish();
  forget(id);
  return text ?? '';
}

export function closeAsrStream(id: string): void {
  asrStreams.get(id)?.session.close();
  forget(id);
}

function forget(id: string): void {
  clearTimeout(asrStreams.get(id)?.idleTimer);
  asrStreams.delete(id);
}
