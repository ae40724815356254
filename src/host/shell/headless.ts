import type { DesktopShell } from './DesktopShell.ts';

/** For computers without a display or a fitting browser, for tests, and for a host that only serves the network. */
export const headlessShell: DesktopShell = { createWindow: () => null };
