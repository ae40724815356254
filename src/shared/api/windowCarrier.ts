/** How the page in the desktop window and the host speak: JSON texts, handed over by two functions of the page's world. */

/** The address of the page, which exists only in the window. */
export const PAGE_ADDRESS = 'http://quorvantile.localhost/';

/** Put into the page by the window's shell; takes a `PageMessage`. */
export const HOST_FUNCTION = 'quorvantileToHost';
/** Put there by the page; takes a `HostMessage`. */
export const PAGE_FUNCTION = 'quorvantileToPage';

/** With an `id` the page awaits an answer. */
export interface PageMessage {
  id?: number;
  channel: string;
  args: unknown[];
}

export type HostMessage =
  | { id: number; result?: unknown }
  /** A long answer, to be fetched from this address. */
  | { id: number; resultAt: string }
  | { id: number; error: string }
  | { event: string; payload: unknown };

/** Sent by the page for a link that leads out of it. */
export const OPEN_LINK = 'window:open-link';
