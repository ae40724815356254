/** `desktopAPI` in a plain browser, over one connection to the host's web server. */
import { type Channel, createDesktopApi } from '../shared/api/desktopApi.ts';
import { DESKTOP_CALLS } from '../shared/api/desktopCalls.ts';
import type { EventChannel } from '../shared/api/events.ts';
import { createConversation } from './conversation.ts';
import { pickAndUploadFiles } from './filePicker.ts';
import { takeFirstAnswer } from './firstAnswers.ts';
import { connectToHost } from './hostConnection.ts';

declare global {
  var __QUORVANTILE_WEB__: boolean | undefined;
}

/** What a browser answers itself: choosing files is its own business. */
const OWN_ANSWERS: { [C in Channel]?: () => unknown } = {
  ...DESKTOP_CALLS,
  'kb:openFileDialog': pickAndUploadFiles,
};

/** Events that concern the desktop window alone. */
const DESKTOP_EVENTS: readonly EventChannel[] = ['mermaid:check-request', 'window:full-screen-changed'];

/** Told on the window when the connection is back after a break: what the host said meanwhile is lost. */
export const EVENTS_RESUMED = 'quorvantile:events-resumed';

/** Subscribes to it as to the events of `desktopAPI`. */
export function onEventsResumed(listener: () => void): () => void {
  window.addEventListener(EVENTS_RESUMED, listener);
  return () => window.removeEventListener(EVENTS_RESUMED, listener);
}

/** Puts `desktopAPI` in place, unless the desktop window has done so. To be called before any other page code. */
export function installWebBridge(): void {
  if (typeof window === 'undefined' || hasDesktopBridge()) return;
  globalThis.__QUORVANTILE_WEB__ = true;
  const host = createConversation((text, id) => say(text, id), location.origin);
  const say = connectToHost(host, () => window.dispatchEvent(new Event(EVENTS_RESUMED)));
  globalThis.desktopAPI = createDesktopApi({
    invoke: async (channel, args) => {
      const answer = OWN_ANSWERS[channel as Channel];
      if (answer) return answer();
      const coming = takeFirstAnswer(channel, args);
      const first = coming && (await coming);
      return first ? host.resultOf(first) : host.invoke(channel, args);
    },
    subscribe: (channel, listener) =>
      DESKTOP_EVENTS.includes(channel as EventChannel) ? () => {} : host.subscribe(channel, listener),
    send: () => {},
  });
}

export function isWebMode(): boolean {
  return globalThis.__QUORVANTILE_WEB__ === true;
}

function hasDesktopBridge(): boolean {
  return globalThis.desktopAPI !== undefined && !isWebMode();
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
