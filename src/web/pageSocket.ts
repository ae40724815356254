/**
 * The one connection of a browser page, for its calls, their answers and the host's events. Browsers allow few requests
 * at a time, and one that waits for a model would keep its place for minutes.
 */
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { constants } from 'node:zlib';
import { WebSocketServer } from 'ws';
import { answerCall, type HandlerTable } from '../base/calls.ts';
import { eventClients, MOST_UNSENT } from '../base/events.ts';

/** Bytes. The page uploads what is longer. */
const LONGEST_MESSAGE = 4 * 1024 * 1024;

/** Bytes. Decks are worth it on a phone; what is shorter fits into a packet or two as it is. */
const WORTH_PACKING = 2000;

const pages = new WebSocketServer({
  noServer: true,
  maxPayload: LONGEST_MESSAGE,
  perMessageDeflate: {
    threshold: WORTH_PACKING,
    // Keeping what was said before would take memory for each page.
    serverNoContextTakeover: true,
    clientNoContextTakeover: true,
    zlibDeflateOptions: { level: constants.Z_BEST_SPEED },
  },
});

export function openPageSocket(
  request: IncomingMessage,
  connection: Duplex,
  head: Buffer,
  channels: HandlerTable,
): void {
  pages.handleUpgrade(request, connection, head, (page) => {
    const say = (text: string) => {
      if (page.bufferedAmount > MOST_UNSENT) page.terminate();
      else page.send(text);
    };
    // An empty text only asks whether we are still there.
    const answer = async (text: string) => text && answerCall(channels, JSON.parse(text));

    eventClients.add(say);
    page.on('close', () => eventClients.delete(say));
    page.on('message', (data) => answer(String(data)).then(say, () => page.terminate()));
    // What breaks the rules of the protocol is closed by the library.
    page.on('error', () => {});
  });
}

export function closePageSockets(): void {
  for (const page of pages.clients) page.terminate();
}
