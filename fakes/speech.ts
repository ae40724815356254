/**
 * Stand-ins for the speech services that the user has keys for, both on one server of the loopback address. They take
 * any key, but refuse what the real ones refuse.
 */
import { randomUUID } from 'node:crypto';
import { buildWav, parseWav } from '../src/shared/wav.ts';
import { createDictation } from './dictation.ts';
import { type Reply, startJsonServer } from './jsonServer.ts';
import { NEW_KEY, type RecognitionServer, recognizeOverSockets } from './recognition.ts';
import { speak } from './voice.ts';

export interface SpeechRequest {
  audio: { voice_type: string };
  request: { text: string };
}

export type FakeSpeech = RecognitionServer;

export async function startSpeechServices(port = 0): Promise<FakeSpeech> {
  /** Sound that waits to be fetched, by its path. */
  const sounds = new Map<string, Uint8Array>();
  const dictate = createDictation();

  const server = await startJsonServer(port, ({ method, path, headers, body }) => {
    switch (`${method} ${path}`) {
      case 'POST /api/v1/services/aigc/multimodal-generation/generation':
        if (!/^Bearer \S/.test(headers.authorization ?? '')) {
          return { status: 401, body: { code: 'InvalidApiKey', message: 'Invalid API-key provided.' } };
        }
        return dashscope(body as DashscopeRequest);
      case 'POST /api/v1/tts':
        return standardVoice(headers.authorization, body as VolcanoRequest);
      case 'POST /api/v3/tts/unidirectional/sse':
        return clonedVoice(headers, body as CloneRequest);
    }
    const sound = method === 'GET' && sounds.get(path);
    return sound ? { type: 'audio/wav', body: sound } : { status: 404, body: { message: '没有这个地址' } };
  });

  /** One address for both directions: help.aliyun.com/zh/model-studio/qwen-tts-api and …/qwen-asr-api-reference. */
  function dashscope({ input, parameters }: DashscopeRequest): Reply {
    const request_id = randomUUID();
    const refuse = (message: string) => ({
      status: 400,
      body: { request_id, code: 'InvalidParameter', message },
    });
    if ('messages' in input) {
      const { language = 'zh' } = parameters?.asr_options ?? {};
      if (!/^[a-z]{2,3}$/.test(language)) return refuse(`Language ${language} is not supported.`);
      const [, base64 = ''] = input.messages[0]!.content[0]!.audio.split(',');
      const text = dictate().hearAll(parseWav(Buffer.from(base64, 'base64'))!.pcm);
      return {
        body: { output: { choices: [{ message: { content: text ? [{ text }] : [] } }] }, request_id },
      };
    }
    const { text, voice } = input;
    if (text.length > 600) return refuse('Range of input length should be [0, 600]');
    if (!/^[A-Z][a-z]+$/.test(voice)) return refuse(`Voice '${voice}' is not supported.`);
    const path = `/sounds/${randomUUID()}.wav`;
    sounds.set(path, speak(text, voice));
    return { body: { output: { audio: { url: server.url + path } }, request_id } };
  }

  return recognizeOverSockets(server, dictate);
}

interface DashscopeRequest {
  input: { text: string; voice: string } | { messages: { content: { audio: string }[] }[] };
  parameters?: { asr_options?: { language?: string } };
}

interface SpeechAnswer {
  code: number;
  message: string;
  data?: string;
}

interface VolcanoRequest extends SpeechRequest {
  app: { appid: string };
}

const NOT_GRANTED = 'authenticate request: load grant: requested grant not found';

function standardVoice(authorization: string | undefined, request: VolcanoRequest): Reply {
  const token = /^Bearer;(\S+)$/.exec(authorization ?? '')?.[1];
  if (!token || NEW_KEY.test(token) || !request.app.appid) {
    return { status: 401, body: { code: 3001, message: NOT_GRANTED } };
  }
  const answer = speechAnswer(request);
  return { status: answer.code === 3000 ? 200 : 400, body: answer };
}

/**
 * How the volcano service answers, and the gateway of the built-in service alike. Its codes:
 * volcengine.com/docs/6561/79823.
 */
export function speechAnswer({ audio, request: { text } }: SpeechRequest): SpeechAnswer {
  if (Buffer.byteLength(text) > 1024) return { code: 3010, message: 'text too long' };
  if (!/[\p{L}\p{N}]/u.test(text)) return { code: 3011, message: 'illegal input text!' };
  if (!/^BV\d+_streaming$/.test(audio.voice_type)) return { code: 3050, message: 'voice_type not found' };
  const wav = Buffer.from(streamed(speak(text, audio.voice_type)));
  return { code: 3000, message: 'Success', data: wav.toString('base64') };
}

interface CloneRequest {
  req_params: { text: string; speaker: string };
}

/** volcengine.com/docs/6561/1598757 */
function clonedVoice(headers: Record<string, unknown>, { req_params }: CloneRequest): Reply {
  const { text, speaker } = req_params;
  if (!headers['x-api-key']) {
    return { status: 401, body: { header: { code: 45_000_010, message: 'Invalid X-Api-Key' } } };
  }
  // Here the ids tell with which model a voice was cloned.
  const resource = { S: 'seed-icl-1.0', custom: 'seed-icl-2.0' }[speaker.split('_')[0]!];
  return {
    type: 'text/event-stream',
    body: events(
      headers['x-api-resource-id'] === resource
        ? [...filesOf(speak(text, speaker)), { code: 20_000_000, message: 'OK', data: null }]
        : [{ code: 55_000_000, message: 'resource ID is mismatched with speaker related resource' }],
    ),
  };
}

function events(list: object[]): string {
  return list.map((event) => `event: 352\ndata: ${JSON.stringify(event)}\n\n`).join('');
}

const CHUNK_BYTES = 19_200;

/** "在流式场景下传入wav会多次返回wav header": every chunk is a file of its own. */
function filesOf(wav: Uint8Array): object[] {
  const { pcm, format } = parseWav(wav)!;
  return Array.from({ length: Math.ceil(pcm.length / CHUNK_BYTES) }, (_, i) => {
    const chunk = buildWav(pcm.subarray(i * CHUNK_BYTES, (i + 1) * CHUNK_BYTES), format);
    return { code: 0, data: Buffer.from(streamed(chunk)).toString('base64') };
  });
}

/** As a header looks that was sent before the length was known. */
function streamed(wav: Uint8Array): Uint8Array {
  const view = new DataView(wav.buffer, wav.byteOffset);
  view.setUint32(4, 0xffffffff, true);
  view.setUint32(40, 0xffffffff, true);
  return wav;
}
