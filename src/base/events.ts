/** Events that the host pushes: to the windows of the desktop shell, and to every browser that listens. */
import type { BroadcastEvent, EventChannel, EventMap } from '../shared/api/events.ts';

export interface EventWindow {
  send(event: string, payload: unknown): void;
  isDestroyed(): boolean;
}

interface WindowSource {
  windows(): EventWindow[];
  focusedWindow(): EventWindow | null;
}

/** An open event stream; the web server adds a response after writing its head and removes it when it closes. */
interface EventStream {
  write(text: string): unknown;
}

export const sseClients = new Set<EventStream>();

let source: WindowSource = { windows: () => [], focusedWindow: () => null };
let targetWindow: EventWindow | null = null;

/** The shell's windows, handed over at start-up. */
export function setWindowSource(next: WindowSource): void {
  source = next;
}

/** Remembers the main window, to which the events of editor tasks go. */
export function setTargetWindow(window: EventWindow | null): void {
  targetWindow = window;
}

export function getTargetWindow(): EventWindow | null {
  if (targetWindow && !targetWindow.isDestroyed()) return targetWindow;
  return focusedOrFirstWindow();
}

export function focusedOrFirstWindow(): EventWindow | null {
  const focused = source.focusedWindow();
  if (focused && !focused.isDestroyed()) return focused;
  return source.windows().find((window) => !window.isDestroyed()) ?? null;
}

export function broadcast<C extends EventChannel>(channel: C, payload: EventMap[C]): void {
  for (const window of source.windows()) {
    if (!window.isDestroyed()) window.send(channel, payload);
  }
  broadcastToEventStreams(channel, payload);
}

/** Sends one event to one window and to every event stream, as the events of a task travel. */
export function sendToWindowAndStreams<C extends EventChannel>(
  window: EventWindow | null,
  channel: C,
  payload: EventMap[C],
): void {
  if (window && !window.isDestroyed()) window.send(channel, payload);
  broadcastToEventStreams(channel, payload);
}

function broadcastToEventStreams<C extends EventChannel>(channel: C, payload: EventMap[C]): void {
  if (sseClients.size === 0) return;
  const event: BroadcastEvent<C> = { channel, payload };
  let message: string;
  try {
    message = `data: ${JSON.stringify(event)}\n\n`;
  } catch {
    return;
  }
  for (const client of sseClients) {
    try {
      client.write(message);
    } catch {
      // The stream's own close event removes it.
    }
  }
}
