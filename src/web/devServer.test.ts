import { once } from 'node:events';
import {
  createServer,
  request as httpRequest,
  type IncomingMessage,
  type Server,
  type ServerResponse,
} from 'node:http';
import { connect, createServer as createHttp2Server } from 'node:http2';
import type { AddressInfo, Socket } from 'node:net';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type DevServer, devServerTarget, proxyToDevServer, proxyUpgradeToDevServer } from './devServer.ts';

let pageServer: Server;
let webServer: Server;
let target: DevServer | null;

const portOf = (server: Server) => (server.address() as AddressInfo).port;

beforeEach(async () => {
  pageServer = createServer((request, response) => {
    response.writeHead(201, { 'x-seen': `${request.method} ${request.url} ${request.headers['x-sent']}` });
    response.end('page');
  });
  pageServer.on('upgrade', (request, socket: Socket) => {
    socket.write(`HTTP/1.1 101 ${request.headers['x-sent']}\r\nConnection: upgrade\r\nUpgrade: echo\r\n\r\n`);
    socket.pipe(socket);
  });
  webServer = createServer((request, response) => proxyToDevServer(request, response, target));
  webServer.on('upgrade', (request, socket, head) => proxyUpgradeToDevServer(request, socket, head, target));
  for (const server of [pageServer, webServer]) await once(server.listen(0), 'listening');
  vi.stubEnv('DEV_SERVER_URL', `http://localhost:${portOf(pageServer)}/`);
  target = devServerTarget(false);
});

afterEach(() => {
  vi.unstubAllEnvs();
  for (const server of [pageServer, webServer]) server.close().closeAllConnections();
});

it('passes pages through, and says why when it can not', async () => {
  const get = () => fetch(`http://localhost:${portOf(webServer)}/a?b=1`, { headers: { 'x-sent': 'yes' } });
  const answer = await get();
  expect([answer.status, answer.headers.get('x-seen'), await answer.text()]).toEqual([
    201,
    'GET /a?b=1 yes',
    'page',
  ]);
  target = { host: 'localhost', port: 1 };
  expect((await get()).status).toBe(502);
  target = null;
  expect((await get()).status).toBe(503);
});

it('passes pages through to a browser that speaks HTTP/2', async () => {
  const server = createHttp2Server((request, response) =>
    proxyToDevServer(
      request as unknown as IncomingMessage,
      response as unknown as ServerResponse,
      devServerTarget(false),
    ),
  );
  await once(server.listen(0), 'listening');
  const browser = connect(`http://localhost:${(server.address() as AddressInfo).port}`);
  const page = browser.request({ ':path': '/a', 'x-sent': 'yes' });
  expect((await once(page, 'response'))[0]).toMatchObject({ ':status': 201, 'x-seen': 'GET /a yes' });
  browser.destroy();
  server.close();
});

it('passes upgraded connections through in both directions', async () => {
  const headers = { connection: 'upgrade', upgrade: 'echo', 'x-sent': 'yes' };
  const upgrade = () => httpRequest({ port: portOf(webServer), headers }).end();
  const [answer, socket] = await once(upgrade(), 'upgrade');
  expect(answer.statusMessage).toBe('yes');
  socket.write('hello');
  expect(String((await once(socket, 'data'))[0])).toBe('hello');
  socket.destroy();
  target = null;
  await expect(once(upgrade(), 'upgrade')).rejects.toThrow('socket hang up');
});

it('knows a page server in development only', () => {
  expect(devServerTarget(true)).toBeNull();
  vi.stubEnv('DEV_SERVER_URL', 'http://page.test');
  expect(devServerTarget(false)).toEqual({ host: 'page.test', port: 80 });
  vi.stubEnv('DEV_SERVER_URL', 'nonsense');
  expect(devServerTarget(false)).toBeNull();
});
