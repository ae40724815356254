/**
 * Announces the web server on the local network, so that the Android app lists this computer by name. Best effort: a
 * failure is logged now and then, and three seconds later the announcement is made again.
 */
import type { EventEmitter } from 'node:events';
import { hostname } from 'node:os';
import Bonjour from 'bonjour-service';
import { log } from '../shared/log.ts';
import { listLanIPv4 } from './addresses.ts';
import { cutToBytes } from './cutToBytes.ts';

const DISCOVERY_SERVICE_TYPE = 'quorvantile';
const DISCOVERY_ERROR_LOG_INTERVAL_MS = 30_000;
const REPUBLISH_DELAY_MS = 3000;
/** Limits of the protocol: an instance name, and one entry of a text record with its key. */
const INSTANCE_NAME_BYTES = 63;
const TEXT_ENTRY_BYTES = 255;

type Responder = InstanceType<typeof Bonjour>;

let discoveryResponder: Responder | null = null;
let publishedService: ReturnType<Responder['publish']> | null = null;
let republishTimer: NodeJS.Timeout | null = null;
let discoveryPort = 0;
let lastDiscoveryErrorAt = 0;

export function startDiscovery(port: number): void {
  if (publishedService || republishTimer) return;
  discoveryPort = port;
  publishDiscovery(port);
}

export function stopDiscovery(): void {
  if (republishTimer) clearTimeout(republishTimer);
  republishTimer = null;
  discoveryPort = 0;
  teardownDiscovery();
}

function publishDiscovery(port: number, attempt = 1): void {
  const retryAfter = (text: string) => (error: unknown) => {
    logDiscoveryError(`${text}，${REPUBLISH_DELAY_MS / 1000} 秒后重播`, error);
    teardownDiscovery();
    scheduleRepublish(port);
  };
  try {
    const responder = new Bonjour({}, (error: unknown) =>
      logDiscoveryError('mDNS 应答暂时发不出去（不影响公告）', error),
    );
    discoveryResponder = responder;
    const socket = mdnsSocketOf(responder);
    if (socket) socket.on('error', retryAfter('mDNS 套接字出错'));
    else logDiscoveryError('mDNS 拿不到套接字，无法接住它的错误事件', new Error('mdns emitter missing'));

    whenNameIsTaken(responder, () => {
      responder.destroy();
      publishDiscovery(port, attempt + 1);
    });
    const service = responder.publish({
      name: discoveryServiceName(hostname(), attempt),
      type: DISCOVERY_SERVICE_TYPE,
      protocol: 'tcp',
      port,
      txt: { name: 'Quorvantile', path: '/', ip: joinAddresses(listLanIPv4()) },
    });
    publishedService = service;
    service.on('error', retryAfter('mDNS 公告出错'));
    log.info(`[Discovery] mDNS 已公告 _${DISCOVERY_SERVICE_TYPE}._tcp.local，端口 ${port}`);
  } catch (error) {
    retryAfter('mDNS 公告失败')(error);
  }
}

/** The name under which the app lists this computer; from the second attempt on with a number. */
export function discoveryServiceName(host: string, attempt = 1): string {
  const name = host
    .replace(/\.local$/i, '')
    .replace(/\.localhost$/i, '')
    .replace(/-\d+$/, '');
  const number = attempt > 1 ? `-${attempt}` : '';
  const full = name && name !== 'localhost' ? `Quorvantile-${name}` : 'Quorvantile';
  return cutToBytes(full, INSTANCE_NAME_BYTES - number.length) + number;
}

/** As many whole addresses as one text entry holds; virtual networks can give a computer dozens. */
function joinAddresses(addresses: string[]): string {
  const fitting = addresses.filter(
    (_, index) => `ip=${addresses.slice(0, index + 1).join(',')}`.length <= TEXT_ENTRY_BYTES,
  );
  return fitting.join(',');
}

type Probe = (socket: unknown, service: unknown, answer: (isTaken: boolean) => void) => void;

/** Left to itself, the library prints the error and says a goodbye that hides the computer which has the name. */
function whenNameIsTaken(responder: Responder, takeNext: () => void): void {
  const { registry } = responder as unknown as { registry: { probe: Probe } };
  const probe = registry.probe.bind(registry);
  registry.probe = (socket, service, answer) =>
    probe(socket, service, (isTaken) => (isTaken ? takeNext() : answer(false)));
}

/** The responder keeps its socket to itself, but an error that nobody listens to would end the program. */
function mdnsSocketOf(responder: Responder): EventEmitter | null {
  return (responder as unknown as { server?: { mdns?: EventEmitter } }).server?.mdns ?? null;
}

function scheduleRepublish(port: number): void {
  if (republishTimer || port === 0 || discoveryPort === 0) return;
  republishTimer = setTimeout(() => {
    republishTimer = null;
    if (discoveryPort === port && !publishedService) publishDiscovery(port);
  }, REPUBLISH_DELAY_MS);
}

function teardownDiscovery(): void {
  const service = publishedService;
  const responder = discoveryResponder;
  publishedService = null;
  discoveryResponder = null;
  const destroy = () => {
    try {
      responder?.destroy();
    } catch (error) {
      logDiscoveryError('销毁广播失败', error);
    }
  };
  try {
    // The goodbye must leave first, or the app goes on listing a computer that has gone.
    if (service) service.stop(destroy);
    else destroy();
  } catch (error) {
    logDiscoveryError('停止公告失败', error);
    destroy();
  }
}

function logDiscoveryError(text: string, error: unknown): void {
  if (Date.now() - lastDiscoveryErrorAt < DISCOVERY_ERROR_LOG_INTERVAL_MS) return;
  lastDiscoveryErrorAt = Date.now();
  log.error(`[Discovery] ${text}:`, error);
}
