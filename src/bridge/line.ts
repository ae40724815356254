import type { HostMessage } from '../shared/api/messages.ts';

/** An open way from a browser page to the host. */
export interface Line {
  /** The text holds the call of this id. */
  send: (text: string, id: number) => void;
  /** Makes sure that the host is still there. */
  check: () => void;
}

/** Fails when the way can't be opened; `onEnd` is told when it was open and has broken. */
export type OpenLine = (hear: (message: HostMessage) => void, onEnd: () => void) => Promise<Line>;

/** The host gives a sign within milliseconds; the rest is for a weak Wi-Fi on which a large map is arriving. */
export const PATIENCE_MS = 8000;

/** The host may have done what it was asked, or not. */
export const BROKEN = '和 Quorvantile 的连接断了，这一步可能没有完成，请看一眼再试';
