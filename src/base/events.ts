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

/** A browser's connection, in the set while it is open. It takes the JSON text of a `BroadcastEvent`. */
type EventClient = (event: string) => void;

export const eventClients = new Set<EventClient>();

/** Bytes. A browser that takes nothing any more, as on a phone that sleeps, is let go before it fills the memory. */
export const MOST_UNSENT = 4 * 1024 * 1024;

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
  broadcastToClients(channel, payload);
}

/** Sends one event to one window and to every event stream, as the events of a task travel. */
export function sendToWindowAndStreams<C extends EventChannel>(
  window: EventWindow | null,
  channel: C,
  payload: EventMap[C],
): void {
  if (window && !window.isDestroyed()) window.send(channel, payload);
  broadcastToClients(channel, payload);
}

function broadcastToClients<C extends EventChannel>(channel: C, payload: EventMap[C]): void {
  if (eventClients.size === 0) return;
  const event: BroadcastEvent<C> = { channel, payload };
  const text = JSON.stringify(event);
  for (const tell of eventClients) tell(text);
}
