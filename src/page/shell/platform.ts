/** What the window's own controls depend on. Read once, while the page's scripts load. */
import { isWebMode } from '../../bridge/webBridge.ts';

const platform = navigator.platform.toLowerCase();

export const IS_MAC = platform.includes('mac');
export const IS_WINDOWS = platform.includes('win');
export const IS_WEB = isWebMode();
