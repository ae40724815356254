/** `desktopAPI` in the desktop window, whose shell has put a function into the page that takes texts for the host. */
import { createDesktopApi, type DesktopApi } from '../shared/api/desktopApi.ts';
import { HOST_FUNCTION, OPEN_LINK, PAGE_ADDRESS, PAGE_FUNCTION } from '../shared/api/windowCarrier.ts';
import { createConversation } from './conversation.ts';

declare global {
  var desktopAPI: DesktopApi;
  var quorvantileToHost: ((text: string) => void) | undefined;
  var quorvantileToPage: ((text: string) => void) | undefined;
}

/** With Ctrl or Cmd they open a browser's tabs, windows, files and bookmarks, save its page or show the source. */
const BROWSER_KEYS = ['t', 'n', 'h', 'j', 'u', 's', 'o'];

const host = createConversation((text) => globalThis[HOST_FUNCTION]!(text), PAGE_ADDRESS);

/** True when the page runs in the desktop window, and `desktopAPI` is there. To be called before any other page code. */
export function installDesktopBridge(): boolean {
  if (!globalThis[HOST_FUNCTION]) return false;
  globalThis[PAGE_FUNCTION] = (text) => host.hear(JSON.parse(text));
  globalThis.desktopAPI = createDesktopApi({
    ...host,
    // Here every subscription counts by itself, also when its listener is subscribed already.
    subscribe: (channel, listener) => host.subscribe(channel, (payload) => listener(payload)),
  });
  const fullScreen = matchMedia('(display-mode: fullscreen)');
  fullScreen.addEventListener('change', () => host.emit('window:full-screen-changed', fullScreen.matches));
  addEventListener('click', leadLinksOut);
  addEventListener('auxclick', leadLinksOut);
  addEventListener('keydown', keepBrowserKeysAway, true);
  addEventListener('contextmenu', keepBrowserMenuAway);
  return true;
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
  if (!isOwn && /^https?:$/.test(protocol)) host.send(OPEN_LINK, href);
}

function keepBrowserKeysAway(event: KeyboardEvent): void {
  const isCommand = navigator.platform.startsWith('Mac') ? event.metaKey : event.ctrlKey;
  // With Alt it may be a letter, as on Polish keyboards.
  const isBrowserKey = isCommand && !event.altKey && BROWSER_KEYS.includes(event.key.toLowerCase());
  // F1 opens the help of the browser.
  if (isBrowserKey || event.key === 'F1') event.preventDefault();
}

/** Only what concerns text and links is of use here: copying, pasting, spelling. */
function keepBrowserMenuAway(event: MouseEvent): void {
  const isOnText = (event.target as Element).closest('a, input, textarea, [contenteditable]');
  if (!isOnText && getSelection()?.isCollapsed !== false) event.preventDefault();
}
