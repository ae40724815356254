/** What the host needs of a desktop. One shell shows a window; the other has none, and people use a browser. */
import type { HandlerTable } from '../../base/calls.ts';
import type { EventWindow } from '../../base/events.ts';
import type { FileAnswer } from '../../base/images.ts';

export interface ShellWindow extends EventWindow {
  /** In front of all others, restored when it was minimized. */
  focus(): void;
  /** Resolves when nothing of it is left running. */
  close(): Promise<void>;
  minimize(): void;
  maximize(): void;
  unmaximize(): void;
  isMaximized(): Promise<boolean>;
  isFullScreen(): Promise<boolean>;
  /** The system's dialog for one or more files with these extensions; null when the user cancels it. */
  chooseFiles(extensions: string[]): Promise<string[] | null>;
}

/** Everything that the window's page can reach. */
export interface PageServices {
  handlers: HandlerTable;
  /** A message that awaits no answer. */
  receive(channel: string, payload: unknown): void;
  readPageFile(pathname: string): Promise<FileAnswer>;
  readImage(url: string): Promise<FileAnswer>;
}

export interface WindowEvents {
  /** The user has closed the window, or its browser has ended. */
  onClosed(): void;
  /** No window could be shown; people can still use a browser. */
  onUnavailable(): void;
}

export interface DesktopShell {
  createWindow(services: PageServices, events: WindowEvents): ShellWindow | null;
}
