/** The recognition of the volcano service, over WebSockets: volcengine.com/docs/6561/1354869. */
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { isDeepStrictEqual } from 'node:util';
import { type WebSocket, WebSocketServer } from 'ws';
import { decodeFrame, encodeFrame, framePayloadText } from '../src/speech/asr/binaryProtocol.ts';
import type { Listener } from './dictation.ts';
import type { JsonServer, Reply } from './jsonServer.ts';

export interface Recognition {
  path: string;
  headers: IncomingMessage['headers'];
  /** The messages as they came. */
  frames: Buffer[];
  socket: WebSocket;
  /** Answers in place of the service. */
  say: (result: unknown, last?: boolean) => void;
  refuse: (code: number, message: string) => void;
}

const PATH = /^\/api\/v3\/sauc\/bigmodel(?:_async|_nostream)?$/;
const RESOURCE = /^volc\.(?:big|seed)asr\.sauc\.(?:duration|concurrent)$/;
/** Accounts have an id and a token, or, since the new console, a single key, which not every interface takes. */
export const NEW_KEY = /^[\da-f]{8}-[\da-f-]{27}$/;

const SOUND = { format: 'pcm', codec: 'raw', rate: 16_000, bits: 16, channel: 1 };

export interface RecognitionServer extends JsonServer {
  /** Oldest first. */
  recognitions: Recognition[];
  /** Told of each one that was let in, before it is answered. */
  onRecognition: (recognition: Recognition) => void;
}

export function recognizeOverSockets(server: JsonServer, dictate: () => Listener): RecognitionServer {
  const sockets = new WebSocketServer({ noServer: true });

  server.http.on('upgrade', async (incoming: IncomingMessage, connection: Duplex, head: Buffer) => {
    const { url: path = '', headers } = incoming;
    const reply =
      (await server.receive({ method: 'GET', path, headers, body: undefined })) ?? refusal(path, headers);
    if (reply) return refuse(connection, reply);
    sockets.handleUpgrade(incoming, connection, head, (socket) => {
      const recognition: Recognition = { path, headers, socket, frames: [], ...answering(socket) };
      listening.recognitions.push(recognition);
      listening.onRecognition(recognition);
      recognize(recognition, dictate());
    });
  });

  const listening = Object.assign(server, { recognitions: [], onRecognition: () => {} }) as RecognitionServer;
  return listening;
}

function refusal(path: string, headers: IncomingMessage['headers']): Reply | undefined {
  const { 'x-api-key': key, 'x-api-app-key': appId, 'x-api-access-key': token } = headers;
  const resource = String(headers['x-api-resource-id']);
  if (!PATH.test(path)) return { status: 404, body: {} };
  if (!key && (!appId || !token || NEW_KEY.test(String(token)))) {
    return { status: 401, body: { error: 'load grant: requested grant not found' } };
  }
  if (RESOURCE.test(resource)) return undefined;
  return { status: 403, body: { error: `[resource_id=${resource}] requested resource not granted` } };
}

function refuse(connection: Duplex, { status = 200, body }: Reply): void {
  connection.end(`HTTP/1.1 ${status} Refused\r\nConnection: close\r\n\r\n${JSON.stringify(body)}`);
}

function answering(socket: WebSocket): Pick<Recognition, 'say' | 'refuse'> {
  return {
    say: (result, last = false) =>
      socket.send(
        encodeFrame({
          messageType: 9,
          last,
          serialization: 1,
          compression: 0,
          payload: Buffer.from(JSON.stringify(result)),
        }),
      ),
    // A code and a size, though no flag announces the code: joewongjc/type4me#294.
    refuse(code, message) {
      const text = Buffer.from(message);
      const head = Buffer.from([0x11, 0xf0, 0x10, 0, 0, 0, 0, 0, 0, 0, 0, 0]);
      head.writeUInt32BE(code, 4);
      head.writeUInt32BE(text.length, 8);
      socket.send(Buffer.concat([head, text]));
      socket.close();
    },
  };
}

/** Tells what it has understood after every piece of sound, or, asked for one utterance, at the end. */
function recognize({ path, socket, frames, say, refuse }: Recognition, listener: Listener): void {
  const { utterances, hear, end } = listener;
  const isWholeAtOnce = path.endsWith('_nostream');
  let heard = 0;
  socket.on('message', (data: Buffer) => {
    frames.push(data);
    const frame = decodeFrame(data);
    const { messageType, payload, last } = frame;
    if (frames.length === 1) {
      const { audio, request } = messageType === 1 ? JSON.parse(framePayloadText(frame)) : {};
      const isClear = isDeepStrictEqual(audio, SOUND) && request.model_name === 'bigmodel';
      if (!isClear) refuse(45_000_001, 'invalid request');
      return;
    }
    heard += payload.length;
    hear(payload);
    if (last) end();
    if (last && heard === 0) return refuse(45_000_002, 'empty audio');
    const text = utterances.map((utterance) => utterance.text).join('');
    // Silence brings no text at all.
    const result = text ? { text, ...(!isWholeAtOnce && { utterances }) } : { additions: { log_id: 'fake' } };
    if (!isWholeAtOnce || last) say({ result }, last);
  });
}
