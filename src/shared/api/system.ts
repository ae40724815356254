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
