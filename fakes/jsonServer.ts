/** A server on the loopback address that speaks JSON, as the outside services do. */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { Readable } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';

export interface JsonRequest {
  method: string;
  /** With the query. */
  path: string;
  headers: IncomingMessage['headers'];
  body: unknown;
}

export interface Reply {
  status?: number;
  body: unknown;
  /** For a body that is sent as it is, such as sound, or piece by piece; a stream that throws breaks off. */
  type?: string;
}

/** What happens to the next requests. */
interface Orders {
  times?: number;
  status?: number;
  /** Milliseconds. */
  delay?: number;
}

type Answer = (request: JsonRequest) => Reply | Promise<Reply>;

export interface JsonServer {
  url: string;
  http: Server;
  /** All that came in, oldest first. */
  requests: JsonRequest[];
  /** Asked before every answer; what it returns is sent in its place. */
  intercept: (request: JsonRequest) => Reply | undefined | Promise<Reply | undefined>;
  /** Takes note of a request, and answers it when the service itself must not. */
  receive: (request: JsonRequest) => Promise<Reply | undefined>;
  close: () => Promise<void>;
}

/**
 * Whoever tries the program can send `Orders` to `POST /control`, to see what it does when a service is slow or refuses;
 * `GET /control` lists the requests so far.
 */
export async function startJsonServer(port: number, answer: Answer): Promise<JsonServer> {
  let orders: Orders = {};
  const obey = async ({ times = 1, status, delay = 0 }: Orders): Promise<Reply | undefined> => {
    orders = times > 1 ? { ...orders, times: times - 1 } : {};
    await sleep(delay, undefined, { ref: false });
    return status === undefined ? undefined : { status, body: { error: { message: '照吩咐拒绝' } } };
  };
  const http = createServer((incoming, response) => {
    readRequest(incoming)
      .then(async (request) => (await server.receive(request)) ?? answer(request))
      .catch((error) => ({ status: 500, body: { error: { message: String(error) } } }))
      .then((reply) => send(response, reply));
  });
  // Those that became WebSockets too, which the server itself would wait for.
  const connections = new Set<Socket>();
  http.on('connection', (connection) => {
    connections.add(connection);
    connection.once('close', () => connections.delete(connection));
  });
  await new Promise<void>((resolve, reject) => {
    http.once('error', reject).listen(port, '127.0.0.1', resolve);
  });
  const server: JsonServer = {
    url: `http://127.0.0.1:${(http.address() as AddressInfo).port}`,
    http,
    requests: [],
    intercept: () => undefined,
    receive: async (request) => {
      if (request.path === '/control') {
        if (request.method === 'POST') orders = request.body as Orders;
        return { body: server.requests };
      }
      server.requests.push(request);
      return (await server.intercept(request)) ?? obey(orders);
    },
    close: () =>
      new Promise((resolve) => {
        http.close(() => resolve());
        for (const connection of connections) connection.destroy();
      }),
  };
  return server;
}

async function readRequest(incoming: IncomingMessage): Promise<JsonRequest> {
  const chunks: Buffer[] = [];
  for await (const chunk of incoming) chunks.push(chunk);
  const text = Buffer.concat(chunks).toString('utf8');
  return {
    method: incoming.method!,
    path: incoming.url!,
    headers: incoming.headers,
    body: text === '' ? undefined : JSON.parse(text),
  };
}

function send(response: ServerResponse, { status = 200, body, type }: Reply): void {
  response.writeHead(status, { 'content-type': type ?? 'application/json; charset=utf-8' });
  if (body instanceof Readable) body.on('error', () => response.destroy()).pipe(response);
  else response.end(type ? body : JSON.stringify(body));
}
