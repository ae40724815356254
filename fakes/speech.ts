/** Stand-ins for the speech services that the user has keys for, both on one server of the loopback address. */
import { randomUUID } from 'node:crypto';
import { parseWav } from '../src/shared/wav.ts';
import { createDictation } from './dictation.ts';
import { type JsonServer, type Reply, startJsonServer } from './jsonServer.ts';
import { type Recognition, recognizeOverSockets } from './recognition.ts';
import { speak } from './voice.ts';

export interface SpeechRequest {
  audio: { voice_type: string };
  request: { text: string };
}

export interface FakeSpeech extends JsonServer {
  /** Every recognition over a WebSocket, oldest first. */
  recognitions: Recognition[];
}

export async function startSpeechServices(port = 0): Promise<FakeSpeech> {
  /** Sound that waits to be fetched, by its path. */
  const sounds = new Map<string, Uint8Array>();
  const dictate = createDictation();

  const server = await startJsonServer(port, ({ method, path, headers, body }) => {
    switch (`${method} ${path}`) {
      case 'POST /api/v1/services/aigc/multimodal-generation/generation':
        if (!/^Bearer \S/.test(headers.authorization ?? '')) return refusal(401, 'InvalidApiKey');
        return { body: { output: dashscope(body as DashscopeRequest), request_id: randomUUID() } };
      case 'POST /api/v1/tts':
        if (!/^Bearer;\S/.test(headers.authorization ?? '')) return refusal(401, 3001);
        return { body: speechAnswer(body as SpeechRequest) };
      case 'POST /api/v3/tts/unidirectional/sse':
        if (!headers['x-api-key']) return refusal(401, 45_000_010);
        return { type: 'text/event-stream', body: clonedVoice(body as CloneRequest) };
    }
    const sound = method === 'GET' && sounds.get(path);
    return sound ? { type: 'audio/wav', body: sound } : refusal(404, 'NotFound');
  });

  /** One address for both directions. */
  function dashscope({ input }: DashscopeRequest) {
    if ('messages' in input) {
      const [, base64 = ''] = input.messages[0]!.content[0]!.audio.split(',');
      const text = dictate().hearAll(parseWav(Buffer.from(base64, 'base64'))!.pcm);
      return { choices: [{ message: { content: [text] } }] };
    }
    const path = `/sounds/${randomUUID()}.wav`;
    sounds.set(path, speak(input.text, input.voice));
    return { audio: { url: server.url + path } };
  }

  return recognizeOverSockets(server, dictate);
}

interface DashscopeRequest {
  input: { text: string; voice: string } | { messages: { content: { audio: string }[] }[] };
}

interface CloneRequest {
  req_params: { text: string; speaker: string };
}

/** How the volcano service answers, and the gateway of the built-in service alike. */
export function speechAnswer({ audio, request }: SpeechRequest) {
  const wav = Buffer.from(streamed(speak(request.text, audio.voice_type)));
  return { code: 3000, message: 'Success', data: wav.toString('base64') };
}

/** One file in two events. */
function clonedVoice({ req_params: { text, speaker } }: CloneRequest): string {
  const wav = Buffer.from(streamed(speak(text, speaker)));
  const middle = Math.floor(wav.length / 2);
  const events = [
    { code: 0, data: wav.subarray(0, middle).toString('base64') },
    { code: 0, data: wav.subarray(middle).toString('base64') },
    { code: 20_000_000, message: 'OK' },
  ];
  return events.map((event) => `data: ${JSON.stringify(event)}\n\n`).join('');
}

/** As a header looks that was sent before the length was known. */
function streamed(wav: Uint8Array): Uint8Array {
  const view = new DataView(wav.buffer, wav.byteOffset);
  view.setUint32(4, 0xffffffff, true);
  view.setUint32(40, 0xffffffff, true);
  return wav;
}

function refusal(status: number, code: string | number): Reply {
  return { status, body: { code, message: '假的语音服务不接受这个请求', request_id: randomUUID() } };
}
