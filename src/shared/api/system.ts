import type { PastedImage, StoredPicture, WebAccessInfo } from '../records/system.ts';

export interface SystemChannels {
  'image:savePasted': (bytes: Uint8Array, mimeType: string) => PastedImage;
  /** Null when there is none of this name. */
  'image:read': (name: string) => StoredPicture | null;
  'window:minimize': () => void;
  'window:maximize': () => void;
  'window:unmaximize': () => void;
  'window:close': () => void;
  'window:isMaximized': () => boolean;
  'window:isFullScreen': () => boolean;
  'web:getAccessInfo': () => WebAccessInfo;
}
