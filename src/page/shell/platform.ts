/** What the window's own controls depend on. Read once, while the page's scripts load. */
import { isWebMode } from '../../bridge/webBridge.ts';

export const IS_WINDOWS = navigator.platform.startsWith('Win');
export const IS_WEB = isWebMode();
