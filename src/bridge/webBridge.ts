/** `desktopAPI` in a plain browser: calls travel over HTTP, and the host's events come back over one event stream. */
import { packBinary } from '../shared/api/binary.ts';
import { createDesktopApi } from '../shared/api/desktopApi.ts';
import type { BroadcastEvent } from '../shared/api/events.ts';
import { pickAndUploadFiles, uploadFile } from './filePicker.ts';

declare global {
  var __QUORVANTILE_WEB__: boolean | undefined;
}

type Listener = (payload: never) => void;

/** What a browser does by itself: choosing files is its own business, and the computer's window isn't its own. */
const WEB_CALLS: Record<string, () => Promise<unknown>> = {
  'kb:openFileDialog': pickAndUploadFiles,
  'kb:openFile': async () => {},
  'window:minimize': async () => {},
  'window:maximize': async () => {},
  'window:unmaximize': async () => {},
  'window:close': async () => {},
  'window:isMaximized': async () => false,
  'window:isFullScreen': async () => false,
};

/** Events that concern the desktop window alone. */
const DESKTOP_EVENTS = ['mermaid:check-request', 'window:full-screen-changed'];

/** Puts `desktopAPI` in place, unless the desktop window has done so. To be called before any other page code. */
export function installWebBridge(): void {
  if (typeof window === 'undefined' || hasDesktopBridge()) return;
  globalThis.__QUORVANTILE_WEB__ = true;
  globalThis.desktopAPI = createDesktopApi({
    invoke: (channel, args) => WEB_CALLS[channel]?.() ?? invokeOverHttp(channel, ...args),
    subscribe: (channel, listener) =>
      DESKTOP_EVENTS.includes(channel) ? () => {} : subscribeOverEventStream(channel, listener),
    send: () => {},
  });
}

export function isWebMode(): boolean {
  return globalThis.__QUORVANTILE_WEB__ === true;
}

function hasDesktopBridge(): boolean {
  return globalThis.desktopAPI !== undefined && !isWebMode();
}

/** Characters, each of three bytes at most: the host takes no request of more than 32 MiB. */
const LONG_CALL = 11_000_000;

async function invokeOverHttp(channel: string, ...args: unknown[]): Promise<unknown> {
  const call = JSON.stringify({ channel, args: packBinary(args) });
  const response = await fetch('/api/invoke', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: call.length > LONG_CALL ? await uploadCall(call) : call,
  });
  const answer = await response.json().catch(() => {
    throw new Error(`请求失败（HTTP ${response.status}）`);
  });
  if (answer?.ok !== true) throw new Error(answer?.error || '请求失败');
  return answer.result;
}

/** A large map with all its slides goes up as a file, and the request only names it. */
async function uploadCall(call: string): Promise<string> {
  const answer = await uploadFile('call.json', new Blob([call]));
  if ('error' in answer) throw new Error(answer.error);
  return JSON.stringify({ uploaded: answer.filepath });
}

/** Told on the window when the event stream is back after a break: what the host said meanwhile is lost. */
export const EVENTS_RESUMED = 'quorvantile:events-resumed';

const eventListeners = new Map<string, Set<Listener>>();
let webEventSource: EventSource | null = null;

/** A listener counts once for a channel, however often it subscribes. */
function subscribeOverEventStream(channel: string, listener: Listener): () => void {
  ensureEventSource();
  const listeners = eventListeners.get(channel) ?? new Set();
  eventListeners.set(channel, listeners.add(listener));
  return () => {
    listeners.delete(listener);
  };
}

/** One connection serves the whole page: browsers open only six to a host, and each event stream keeps one. */
function ensureEventSource(): void {
  if (webEventSource || typeof EventSource === 'undefined') return;
  webEventSource = new EventSource('/api/events');
  let broken = false;
  webEventSource.onerror = () => {
    broken = true;
  };
  webEventSource.onopen = () => {
    if (broken) window.dispatchEvent(new Event(EVENTS_RESUMED));
    broken = false;
  };
  webEventSource.onmessage = ({ data }) => {
    const event = parseEvent(data);
    for (const listener of [...(eventListeners.get(event?.channel ?? '') ?? [])]) {
      try {
        listener(event?.payload as never);
      } catch (error) {
        console.error(`[Web] event listener error on ${event?.channel}:`, error);
      }
    }
  };
}

function parseEvent(data: string): BroadcastEvent | null {
  try {
    return JSON.parse(data);
  } catch {
    return null;
  }
}

const APP_IMAGE_PREFIX = 'app-image://local/';

/** The address under which a browser finds a pasted image; any other address stays as it is. */
export function appImageUrlToWeb(url: string): string {
  if (!url.startsWith('app-image://')) return url;
  const [address = '', ...size] = url.split(/(?=#)/);
  return `/images/${encodeURIComponent(address.replace(APP_IMAGE_PREFIX, ''))}${size.join('')}`;
}

/** Rewrites every address of a pasted image in an HTML or Markdown text. */
export function rewriteAppImageUrls(text: string): string {
  return text.replace(
    /app-image:\/\/local\/([^"')\s#]+)/g,
    (_, name) => `/images/${encodeURIComponent(name)}`,
  );
}
