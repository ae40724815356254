/** What a page and the host say to each other in JSON texts, in the desktop window as over a browser's connection. */
import type { BroadcastEvent } from './events.ts';

/** With an `id` the page awaits an answer. */
export interface PageMessage {
  id?: number;
  channel: string;
  args: unknown[];
}

/** The channel for a call that is too long for a browser's connection; its argument names the uploaded file. */
export const UPLOADED_CALL = 'web:uploadedCall';

export type HostAnswer =
  | { id: number; result?: unknown }
  /** A long answer, to be fetched from this path. */
  | { id: number; resultAt: string }
  | { id: number; error: string };

export type HostMessage = HostAnswer | BroadcastEvent;

/** Where a browser finds, beside the page's code, what every page asks for first. */
export const FIRST_ANSWERS_PATH = '/api/first';

/** The answer to a call, which is named by `callKey`. */
export type FirstAnswer = [call: string, answer: HostAnswer];

export const callKey = (channel: string, args: readonly unknown[]) => JSON.stringify([channel, ...args]);

/** A page that hears the host's events over a stream can't ask whether he is there: so often an empty text says so. */
export const SIGN_EVERY_MS = 25_000;
