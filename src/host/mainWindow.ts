/** The one window of the program, or none: while it is closed on macOS, and on computers that can't show it. */
import { setWindowSource } from '../base/events.ts';
import type { DesktopShell, PageServices, ShellWindow, WindowEvents } from './shell/DesktopShell.ts';

let mainWindow: ShellWindow | null = null;

export function getMainWindow(): ShellWindow | null {
  return mainWindow?.isDestroyed() ? null : mainWindow;
}

export function createMainWindow(shell: DesktopShell, services: PageServices, events: WindowEvents): void {
  mainWindow = shell.createWindow(services, events);
  setWindowSource({ windows: () => (mainWindow ? [mainWindow] : []), focusedWindow: () => mainWindow });
}
