/** Voices that the user had cloned speak through an interface of their own, which streams its answer as events. */
import { withoutSecret } from '../../base/withoutSecret.ts';
import { volcanoSpeechUrl } from '../../endpoints/speechAddresses.ts';
import { isRecord } from '../../shared/looseValues.ts';
import { joinWavs } from '../../shared/wav.ts';
import { withinTime } from '../withinTime.ts';
import { type TtsCredentials, ttsRefusal } from './provider.ts';
import { volcanoRequestId } from './volcanoRequestId.ts';

const VOLCANO_CLONE_RESOURCE_ID = 'seed-icl-2.0';
/** For voices that were cloned with the older model. Their ids don't tell, but the service does. */
const OLDER_CLONE_RESOURCE_ID = 'seed-icl-1.0';
const MISMATCHED_RESOURCE = 55_000_000;
const VOLCANO_CLONE_OK_CODES = [0, 20_000_000];
const TIMEOUT_MS = 120_000;
const FAILURE = '豆包复刻音色合成失败';

export async function volcanoCloneSynthesize(credentials: TtsCredentials, text: string): Promise<Uint8Array> {
  let answer = await requestSpeech(credentials, text, VOLCANO_CLONE_RESOURCE_ID);
  if (answer.error?.code === MISMATCHED_RESOURCE) {
    answer = await requestSpeech(credentials, text, OLDER_CLONE_RESOURCE_ID);
  }
  const { ok, status, body, requestId, chunks, error } = answer;
  if (!ok || error) throw ttsRefusal(status, error?.code, error?.message ?? FAILURE);
  if (chunks.length === 0) {
    throw new Error(`TTS ${status} 未返回音频: ${body.slice(0, 200)} (reqid ${requestId})`);
  }
  return joinChunks(chunks.map((chunk) => Buffer.from(chunk, 'base64')));
}

async function requestSpeech({ voice, apiKey }: TtsCredentials, text: string, resourceId: string) {
  const requestId = volcanoRequestId();
  return withinTime(TIMEOUT_MS, async (signal) => {
    const response = await fetch(`${volcanoSpeechUrl()}/api/v3/tts/unidirectional/sse`, {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        'X-Api-Key': apiKey,
        'X-Api-Request-Id': requestId,
        'X-Api-Resource-Id': resourceId,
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
      // The key would go along to wherever the service sends us on.
      redirect: 'error',
    });
    // Before a failure quotes a part of it: half a key would stay behind.
    const body = withoutSecret(await response.text(), apiKey);
    return { ok: response.ok, status: response.status, body, requestId, ...parseCloneSse(body) };
  });
}

/** The service may begin a new WAV file with every chunk: a player would stop at the end of the first. */
function joinChunks(chunks: Buffer[]): Uint8Array {
  const files: Buffer[][] = [];
  for (const chunk of chunks) {
    if (files.length === 0 || chunk.toString('latin1', 0, 4) === 'RIFF') files.push([chunk]);
    else files.at(-1)!.push(chunk);
  }
  return joinWavs(files.map((file) => Buffer.concat(file)));
}

interface CloneEvents {
  /** Base64 texts. */
  chunks: string[];
  error: { code: number; message: unknown } | null;
}

function parseCloneSse(answer: string): CloneEvents {
  const events: CloneEvents = { chunks: [], error: null };
  // A request that is turned down at the door gets no events, but plain JSON.
  if (answer.startsWith('{')) readEvent(answer, events);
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
  const { code, message } = isRecord(event.header) ? event.header : event;
  if (chunk) events.chunks.push(chunk as string);
  else if (typeof code === 'number' && !VOLCANO_CLONE_OK_CODES.includes(code)) {
    events.error = { code, message: message ?? FAILURE };
  }
}
