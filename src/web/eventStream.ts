import type { ServerResponse } from 'node:http';
import { eventClients, MOST_UNSENT } from '../base/events.ts';
import { SIGN_EVERY_MS } from '../shared/api/messages.ts';

/** Browsers tell their pages of no comment, but of an empty text. */
const SIGN = ': ping\ndata:\n\n';

/** Keeps a response open and lets it receive every event that the host pushes from now on. */
export function openEventStream(response: ServerResponse): void {
  response.writeHead(200, {
    'Content-Type': 'text/event-stream; charset=utf-8',
    'Cache-Control': 'no-cache, no-transform',
    'Access-Control-Allow-Origin': '*',
    'X-Accel-Buffering': 'no',
  });
  response.write('retry: 2000\n\n');
  const tell = (event: string) => {
    if (response.writableLength > MOST_UNSENT) response.destroy();
    else response.write(`data: ${event}\n\n`);
  };
  eventClients.add(tell);
  const ping = setInterval(() => response.write(SIGN), SIGN_EVERY_MS);
  response.on('close', () => {
    clearInterval(ping);
    eventClients.delete(tell);
  });
}
