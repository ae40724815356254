/** The recognition of the volcano service, over WebSockets. */
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { decodeFrame, encodeFrame } from '../src/speech/asr/binaryProtocol.ts';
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
}

const PATH = /^\/api\/v3\/sauc\/bigmodel(?:_async|_nostream)?$/;

export function recognizeOverSockets<Server extends JsonServer>(
  server: Server,
  dictate: () => Listener,
): Server & { recognitions: Recognition[] } {
  const sockets = new WebSocketServer({ noServer: true });
  const recognitions: Recognition[] = [];

  server.http.on('upgrade', async (incoming: IncomingMessage, connection: Duplex, head: Buffer) => {
    const { url: path = '', headers } = incoming;
    const reply = await server.receive({ method: 'GET', path, headers, body: undefined });
    const hasKey = headers['x-api-key'] || (headers['x-api-app-key'] && headers['x-api-access-key']);
    if (reply || !PATH.test(path) || !hasKey) return refuse(connection, reply ?? { status: 403, body: {} });
    sockets.handleUpgrade(incoming, connection, head, (socket) => {
      const recognition: Recognition = { path, headers, socket, frames: [], say: answering(socket) };
      recognitions.push(recognition);
      recognize(recognition, dictate());
    });
  });

  return Object.assign(server, { recognitions });
}

function refuse(connection: Duplex, { status = 200, body }: Reply): void {
  connection.end(`HTTP/1.1 ${status} Refused\r\nConnection: close\r\n\r\n${JSON.stringify(body)}`);
}

function answering(socket: WebSocket): Recognition['say'] {
  return (result, last = false) =>
    socket.send(
      encodeFrame({
        messageType: 9,
        last,
        serialization: 1,
        compression: 0,
        payload: Buffer.from(JSON.stringify(result)),
      }),
    );
}

/** Tells what it has understood after every piece of sound, or, asked for one utterance, at the end. */
function recognize({ path, socket, frames, say }: Recognition, { utterances, hear, end }: Listener): void {
  const isWholeAtOnce = path.endsWith('_nostream');
  socket.on('message', (data: Buffer) => {
    frames.push(data);
    const { messageType, payload, last } = decodeFrame(data);
    if (messageType !== 2) return;
    hear(payload);
    if (last) end();
    const text = utterances.map((utterance) => utterance.text).join('');
    if (isWholeAtOnce && last) say({ result: { text } }, true);
    if (!isWholeAtOnce) say({ result: { text, utterances } }, last);
  });
}
