/** Voices that the user had cloned speak through an interface of their own, which streams its answer as events. */
import { withoutSecret } from '../../base/withoutSecret.ts';
import { volcanoSpeechUrl } from '../../endpoints/speechAddresses.ts';
import { isRecord } from '../../shared/looseValues.ts';
import { withinTime } from '../withinTime.ts';
import { type TtsCredentials, ttsRefusal } from './provider.ts';
import { volcanoRequestId } from './volcanoRequestId.ts';

const VOLCANO_CLONE_RESOURCE_ID = 'seed-icl-2.0';
const VOLCANO_CLONE_OK_CODES = [0, 20_000_000];
const TIMEOUT_MS = 120_000;
const FAILURE = '豆包复刻音色合成失败';

export async function volcanoCloneSynthesize(
  { voice, apiKey }: TtsCredentials,
  text: string,
): Promise<Uint8Array> {
  const requestId = volcanoRequestId();
  const { ok, status, answer } = await withinTime(TIMEOUT_MS, async (signal) => {
    const response = await fetch(`${volcanoSpeechUrl()}/api/v3/tts/unidirectional/sse`, {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        'X-Api-Key': apiKey,
        'X-Api-Request-Id': requestId,
        'X-Api-Resource-Id': VOLCANO_CLONE_RESOURCE_ID,
      },
      body: JSON.stringify({
        user: { uid: 'quorvantile' },
        req_params: {
          text,
          speaker: voice,
          audio_params: { format: 'wav', sample_rate: 24_000, speed: 1 },
        },
      }),
      signal,
    });
    // Before a failure quotes a part of it: half a key would stay behind.
    const answer = withoutSecret(await response.text(), apiKey);
    return { ok: response.ok, status: response.status, answer };
  });
  const { chunks, error } = parseCloneSse(answer);
  if (!ok || error) throw ttsRefusal(status, error?.code, error?.message ?? FAILURE);
  if (chunks.length === 0) {
    throw new Error(`TTS ${status} 未返回音频: ${answer.slice(0, 200)} (reqid ${requestId})`);
  }
  return Buffer.concat(chunks.map((chunk) => Buffer.from(chunk, 'base64')));
}

interface CloneEvents {
  /** Base64 texts; their bytes make one WAV file. */
  chunks: string[];
  error: { code: number; message: unknown } | null;
}

function parseCloneSse(answer: string): CloneEvents {
  const events: CloneEvents = { chunks: [], error: null };
  let data: string[] = [];
  for (const line of [...answer.split(/\r\n|\r|\n/), '']) {
    const text = line.trim();
    if (text.startsWith('data:')) data.push(text.slice('data:'.length).trim());
    if (text !== '') continue;
    readEvent(data.join('\n'), events);
    data = [];
  }
  return events;
}

function readEvent(data: string, events: CloneEvents): void {
  if (data === '' || data === '[DONE]') return;
  let event: unknown;
  try {
    event = JSON.parse(data);
  } catch {
    events.chunks.push(data);
    return;
  }
  if (!isRecord(event)) return;
  const chunk = [event.audio, event.data].find((value) => typeof value === 'string' && value !== '');
  if (chunk) events.chunks.push(chunk as string);
  else if (typeof event.code === 'number' && !VOLCANO_CLONE_OK_CODES.includes(event.code)) {
    events.error = { code: event.code, message: event.message ?? FAILURE };
  }
}
