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

/** The shell's windows, handed over at start-up. */
export function setWindowSource(next: WindowSource): void {
  source = next;
}

/** For the one question that a single page answers: whether a diagram can be drawn. */
export function focusedOrFirstWindow(): EventWindow | null {
  const focused = source.focusedWindow();
  if (focused && !focused.isDestroyed()) return focused;
  return source.windows().find((window) => !window.isDestroyed()) ?? null;
}

/** What the work under way has to tell; null while every event goes out at once. */
let held: (() => void)[] | null = null;

/** The pages hear only of work that is done: what it tells meanwhile goes out after it, and not at all when it fails. */
export function tellAfterwards<Result>(work: () => Result): Result {
  const outer = held;
  const told: (() => void)[] = [];
  held = told;
  let result: Result;
  try {
    result = work();
  } finally {
    held = outer;
  }
  if (outer) outer.push(...told);
  else for (const tell of told) tell();
  return result;
}

/** Tells every page. */
export function broadcast<C extends EventChannel>(channel: C, payload: EventMap[C]): void {
  if (held) {
    held.push(() => broadcast(channel, payload));
    return;
  }
  for (const window of source.windows()) {
    if (!window.isDestroyed()) window.send(channel, payload);
  }
  if (eventClients.size === 0) return;
  const event: BroadcastEvent<C> = { channel, payload };
  const text = JSON.stringify(event);
  for (const tell of eventClients) tell(text);
}
