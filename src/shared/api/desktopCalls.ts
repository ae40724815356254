import type { Channel, ChannelMap } from './desktopApi.ts';

type DesktopCall = Extract<Channel, `window:${string}`> | 'kb:openFileDialog' | 'kb:openFile';

/**
 * Calls that make sense on the computer alone, with what every other device gets for an answer: a phone must not close the
 * computer's window.
 */
export const DESKTOP_CALLS: { readonly [C in DesktopCall]: () => ReturnType<ChannelMap[C]> } = {
  'kb:openFileDialog': () => null,
  'kb:openFile': () => {},
  'window:minimize': () => {},
  'window:maximize': () => {},
  'window:unmaximize': () => {},
  'window:close': () => {},
  'window:isMaximized': () => false,
  'window:isFullScreen': () => false,
};
