import type { EventEmitter } from 'node:events';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { setLogSink } from '../shared/log.ts';
import { discoveryServiceName, startDiscovery, stopDiscovery } from './discovery.ts';

interface FakeResponder {
  socket: EventEmitter;
  published: Record<string, unknown>;
  /** Another computer answers to the name. */
  nameIsTaken: () => void;
  destroyed: boolean;
}

const { responders, addresses } = vi.hoisted(() => ({
  responders: [] as FakeResponder[],
  addresses: [] as string[],
}));

vi.mock('./addresses.ts', () => ({ listLanIPv4: () => addresses }));
vi.mock('bonjour-service', async () => {
  const { EventEmitter } = await import('node:events');
  class Responder {
    server = { mdns: new EventEmitter() };
    socket = this.server.mdns;
    published = {};
    nameIsTaken = () => {};
    registry = {
      probe: (_socket: unknown, _service: unknown, answer: (isTaken: boolean) => void) => {
        this.nameIsTaken = () => answer(true);
      },
    };
    destroyed = false;
    constructor() {
      responders.push(this as unknown as FakeResponder);
    }
    publish(record: object) {
      this.published = record;
      this.registry.probe(null, null, () => {});
      return Object.assign(new EventEmitter(), { stop: (done: () => void) => done() });
    }
    destroy() {
      this.destroyed = true;
    }
  }
  return { default: Responder };
});

const errors: string[] = [];

beforeEach(() => {
  vi.useFakeTimers({ now: 1e12 });
  setLogSink((level, message) => {
    if (level === 'error') errors.push(message);
  });
  responders.length = 0;
  errors.length = 0;
});

afterEach(() => {
  stopDiscovery();
  vi.useRealTimers();
});

it.each([
  ['desk.local', 'Quorvantile-desk'],
  ['desk-12.LOCAL', 'Quorvantile-desk'],
  ['desk.localhost', 'Quorvantile-desk'],
  ['localhost', 'Quorvantile'],
  ['.local', 'Quorvantile'],
  ['书房里的电脑'.repeat(4), `Quorvantile-${'书房里的电脑'.repeat(4).slice(0, 17)}`],
])('lists the computer %s as %s', (host, name) => {
  expect(discoveryServiceName(host)).toBe(name);
  expect(Buffer.byteLength(name)).toBeLessThanOrEqual(63);
});

it('announces the server, and announces it again after errors without filling the log', () => {
  addresses.splice(
    0,
    addresses.length,
    ...Array.from({ length: 30 }, (_, index) => `172.16.100.${100 + index}`),
  );
  startDiscovery(8321);
  startDiscovery(8321);
  expect(responders).toHaveLength(1);
  const { txt, ...record } = responders[0]!.published as { txt: { ip: string } };
  expect(record).toMatchObject({ type: 'quorvantile', protocol: 'tcp', port: 8321 });
  expect(txt).toEqual({ name: 'Quorvantile', path: '/', ip: addresses.slice(0, 16).join(',') });

  for (const count of [2, 3]) {
    responders.at(-1)!.socket.emit('error', new Error('no network'));
    expect(responders.at(-1)!.destroyed).toBe(true);
    startDiscovery(8321);
    vi.advanceTimersByTime(2999);
    expect(responders).toHaveLength(count - 1);
    vi.advanceTimersByTime(1);
    expect(responders).toHaveLength(count);
  }
  expect(errors).toEqual(['[Discovery] mDNS 套接字出错，3 秒后重播:']);
});

it('takes the next name when another computer has the first', () => {
  startDiscovery(8321);
  responders[0]!.nameIsTaken();
  responders[1]!.nameIsTaken();
  const names = responders.map(({ published }) => published.name);
  expect(names).toEqual([names[0], `${names[0]}-2`, `${names[0]}-3`]);
  expect(responders.map(({ destroyed }) => destroyed)).toEqual([true, true, false]);
});

it('stays silent once stopped', () => {
  startDiscovery(8321);
  responders[0]!.socket.emit('error', new Error('no network'));
  stopDiscovery();
  responders[0]!.socket.emit('error', new Error('closed'));
  vi.advanceTimersByTime(10_000);
  expect(responders).toHaveLength(1);
});
