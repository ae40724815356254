import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import { type AddressInfo, connect, type Socket } from 'node:net';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { WebSocket } from 'ws';
import { broadcast, eventClients } from '../base/events.ts';
import { eventually } from '../shared/eventually.fixture.ts';
import { closePageSockets, openPageSocket } from './pageSocket.ts';

const seen: unknown[] = [];
const channels = {
  'test:note': (value: unknown) => void seen.push(value),
  'test:slow': () => new Promise((resolve) => setTimeout(resolve, 100, '慢')),
  'test:long': () => '长'.repeat(200_000),
  'test:deck': () => '长'.repeat(50_000),
};

let server: Server;
let page: WebSocket;
let heard: unknown[];
let connection: Socket;

const port = () => (server.address() as AddressInfo).port;
const call = (id: number, channel: string, ...args: unknown[]) =>
  page.send(JSON.stringify({ id, channel, args }));

beforeEach(async () => {
  seen.length = 0;
  heard = [];
  server = createServer().on('upgrade', (request, socket, head) =>
    openPageSocket(request, socket, head, channels),
  );
  server.on('connection', (socket) => {
    connection = socket;
  });
  await once(server.listen(0), 'listening');
  page = new WebSocket(`ws://localhost:${port()}`);
  page.on('message', (data) => heard.push(String(data) && JSON.parse(String(data))));
  await once(page, 'open');
});

afterEach(() => {
  closePageSockets();
  server.close();
});

it('handles calls in their order, and no answer waits for a slower one', async () => {
  call(1, 'test:slow');
  for (let chunk = 0; chunk < 50; chunk++) {
    call(2 + chunk, 'test:note', { __binary: 'base64', data: Buffer.of(chunk).toString('base64') });
  }
  call(100, 'constructor');
  await eventually(() => expect(heard).toHaveLength(52));
  expect(seen).toEqual(Array.from({ length: 50 }, (_, chunk) => Uint8Array.of(chunk)));
  expect(heard.slice(0, 2)).toEqual([{ id: 2 }, { id: 3 }]);
  expect(heard.slice(-2)).toEqual([
    { id: 100, error: '未知通道: constructor' },
    { id: 1, result: '慢' },
  ]);
});

it('brings events, tells that it is there, and has long answers fetched', async () => {
  broadcast('mindmap:nodes-changed', { mindmap_id: 3 });
  page.send('');
  call(1, 'test:long');
  await eventually(() => expect(heard).toHaveLength(3));
  expect(heard).toEqual([
    { channel: 'mindmap:nodes-changed', payload: { mindmap_id: 3 } },
    '',
    { id: 1, resultAt: expect.stringMatching(/^\/api\/answers\/[0-9a-f-]{36}$/) },
  ]);
});

it('packs what is worth it', async () => {
  const before = connection.bytesWritten;
  call(1, 'test:deck');
  await eventually(() => expect(heard).toHaveLength(1));
  expect(connection.bytesWritten - before).toBeLessThan(10_000);
});

it('lets go of a page that says nonsense, and of one that takes nothing any more', async () => {
  page.send('hello');
  await once(page, 'close');
  await eventually(() => expect(eventClients.size).toBe(0));

  const sleeping = connect(port());
  const key = 'Sec-WebSocket-Version: 13\r\nSec-WebSocket-Key: c2xlZXBpbmcgcGFnZSAhIQ==';
  sleeping.write(`GET / HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n${key}\r\n\r\n`);
  await once(sleeping, 'data');
  sleeping.pause();
  expect(eventClients.size).toBe(1);
  const error = '长'.repeat(300_000);
  await eventually(() => {
    broadcast('task:error', { id: 1, error });
    expect(eventClients.size).toBe(0);
  });
  sleeping.destroy();
});
