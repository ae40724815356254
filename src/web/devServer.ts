/** In development, the page and its live updates come from the development page server. */
import {
  request as httpRequest,
  type IncomingHttpHeaders,
  type IncomingMessage,
  type ServerResponse,
} from 'node:http';
import { connect } from 'node:net';
import { type Duplex, pipeline } from 'node:stream';
import { log } from '../shared/log.ts';
import { sendError } from './answers.ts';

export interface DevServer {
  host: string;
  port: number;
}

export function devServerTarget(isPackaged: boolean): DevServer | null {
  const address = process.env.DEV_SERVER_URL;
  if (isPackaged || !address || !URL.canParse(address)) return null;
  const { hostname, port } = new URL(address);
  return { host: hostname, port: Number(port) || 80 };
}

export function proxyToDevServer(
  request: IncomingMessage,
  response: ServerResponse,
  target: DevServer | null,
): void {
  if (!target) {
    sendError(response, 503, 'The development page server is not running');
    return;
  }
  const { method, url: path } = request;
  const forwarded = httpRequest({ ...target, method, path, headers: passedOn(request) }, (answer) => {
    response.writeHead(answer.statusCode ?? 502, passedOn(answer));
    pipeline(answer, response, () => {});
  });
  forwarded.on('error', (error) => {
    log.error('[Web] development page server:', error.message);
    if (response.headersSent) response.end();
    else sendError(response, 502, 'The development page server cannot be reached');
  });
  request.pipe(forwarded);
}

/** Without what concerns one connection alone; HTTP/2 has other words for it. */
function passedOn({ headers }: IncomingMessage): IncomingHttpHeaders {
  const isOwn = (name: string) => /^:|^(connection|keep-alive|transfer-encoding)$/.test(name);
  return Object.fromEntries(Object.entries(headers).filter(([name]) => !isOwn(name)));
}

export function proxyUpgradeToDevServer(
  request: IncomingMessage,
  socket: Duplex,
  head: Buffer,
  target: DevServer | null,
): void {
  if (!target) {
    socket.destroy();
    return;
  }
  const upstream = connect(target, () => {
    const headers = Object.entries(request.headers).map(
      ([name, value]) => `${name}: ${[value].flat().join(', ')}`,
    );
    upstream.write([`${request.method} ${request.url} HTTP/1.1`, ...headers, '', ''].join('\r\n'));
    upstream.write(head);
    upstream.pipe(socket).pipe(upstream);
  });
  upstream.on('error', () => socket.destroy());
  socket.on('error', () => upstream.destroy());
}
