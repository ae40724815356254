import type { PastedImage, WebAccessInfo } from '../records/system.ts';

export interface SystemChannels {
  'image:savePasted': (bytes: Uint8Array, mimeType: string) => PastedImage;
  'window:minimize': () => void;
  'window:maximize': () => void;
  'window:unmaximize': () => void;
  'window:close': () => void;
  'window:isMaximized': () => boolean;
  'window:isFullScreen': () => boolean;
  'web:getAccessInfo': () => WebAccessInfo;
}

export const images = { savePasted: 'image:savePasted' } as const;

export const window = {
  minimize: 'window:minimize',
  maximize: 'window:maximize',
  unmaximize: 'window:unmaximize',
  close: 'window:close',
  isMaximized: 'window:isMaximized',
  isFullScreen: 'window:isFullScreen',
} as const;

export const web = { getAccessInfo: 'web:getAccessInfo' } as const;
