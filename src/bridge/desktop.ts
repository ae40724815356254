/** `desktopAPI` in the desktop window: calls go to the host through a function that the window's shell has put there. */
import { packBinary } from '../shared/api/binary.ts';
import { createDesktopApi, type DesktopApi } from '../shared/api/desktopApi.ts';
import {
  HOST_FUNCTION,
  type HostMessage,
  OPEN_LINK,
  PAGE_FUNCTION,
  type PageMessage,
} from '../shared/api/windowCarrier.ts';

declare global {
  var desktopAPI: DesktopApi;
  var quorvantileToHost: ((text: string) => void) | undefined;
  var quorvantileToPage: ((text: string) => void) | undefined;
}

interface Waiting {
  resolve: (result: unknown) => void;
  reject: (error: Error) => void;
}

interface Subscription {
  channel: string;
  listener: (payload: never) => void;
}

const waiting = new Map<number, Waiting>();
const subscriptions = new Set<Subscription>();
let lastId = 0;

/** True when the page runs in the desktop window, and `desktopAPI` is there. To be called before any other page code. */
export function installDesktopBridge(): boolean {
  if (!globalThis[HOST_FUNCTION]) return false;
  globalThis[PAGE_FUNCTION] = receive;
  globalThis.desktopAPI = createDesktopApi({
    invoke: invokeChannel,
    subscribe: subscribeChannel,
    send: (channel, payload) => post({ channel, args: [payload] }),
  });
  const fullScreen = matchMedia('(display-mode: fullscreen)');
  fullScreen.addEventListener('change', () => emit('window:full-screen-changed', fullScreen.matches));
  addEventListener('click', leadLinksOut);
  addEventListener('auxclick', leadLinksOut);
  return true;
}

function invokeChannel(channel: string, args: unknown[]): Promise<unknown> {
  const id = ++lastId;
  return new Promise((resolve, reject) => {
    waiting.set(id, { resolve, reject });
    post({ id, channel, args });
  });
}

/** Every subscription counts by itself, also when its listener is subscribed already. */
function subscribeChannel(channel: string, listener: (payload: never) => void): () => void {
  const subscription = { channel, listener };
  subscriptions.add(subscription);
  return () => {
    subscriptions.delete(subscription);
  };
}

function post(message: PageMessage): void {
  globalThis[HOST_FUNCTION]!(JSON.stringify(packBinary(message)));
}

function receive(text: string): void {
  const message = JSON.parse(text) as HostMessage;
  if ('event' in message) {
    emit(message.event, message.payload);
    return;
  }
  const call = waiting.get(message.id);
  waiting.delete(message.id);
  if ('error' in message) call?.reject(new Error(message.error));
  else if ('resultAt' in message) {
    fetch(message.resultAt)
      .then((response) => response.json())
      .then(call?.resolve, call?.reject);
  } else call?.resolve(message.result);
}

function emit(channel: string, payload: unknown): void {
  for (const subscription of [...subscriptions]) {
    if (subscription.channel !== channel) continue;
    try {
      subscription.listener(payload as never);
    } catch (error) {
      console.error(`[Desktop] event listener error on ${channel}:`, error);
    }
  }
}

/** The window shows this page alone; web links open in the user's browser, and links of other kinds do nothing. */
function leadLinksOut(event: MouseEvent): void {
  const isRightClick = event.button === 2;
  if (event.defaultPrevented || isRightClick) return;
  const link = event.composedPath().find((element) => element instanceof HTMLAnchorElement);
  if (!link?.href || link.hasAttribute('download')) return;
  const { protocol, origin, href } = new URL(link.href);
  const isOwn = origin === location.origin;
  if (isOwn && event.type === 'click' && link.target !== '_blank') return;
  event.preventDefault();
  if (!isOwn && /^https?:$/.test(protocol)) post({ channel: OPEN_LINK, args: [href] });
}
