import { readPicture, savePastedImage } from '../../base/images.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import { getWebAccessInfo } from '../../web/addresses.ts';
import { getMainWindow } from '../mainWindow.ts';

export const systemHandlers: ChannelGroup<'image' | 'window' | 'web'> = {
  'image:savePasted': savePastedImage,
  'image:read': readPicture,
  'window:minimize': () => getMainWindow()?.minimize(),
  'window:maximize': () => getMainWindow()?.maximize(),
  'window:unmaximize': () => getMainWindow()?.unmaximize(),
  'window:close': () => getMainWindow()?.close(),
  'window:isMaximized': () => getMainWindow()?.isMaximized() ?? false,
  'window:isFullScreen': () => getMainWindow()?.isFullScreen() ?? false,
  'web:getAccessInfo': getWebAccessInfo,
};
