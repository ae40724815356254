import type { HostMessage } from '../shared/api/messages.ts';
import { errorMessage } from '../shared/errorMessage.ts';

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

/** Asks for something small. Fails when nobody answers. */
export async function lookForHost(): Promise<void> {
  const signal = AbortSignal.timeout(PATIENCE_MS);
  await fetch('/icon.svg', { method: 'HEAD', cache: 'no-store', signal });
}

/** The host may have done what it was asked, or not. */
export const BROKEN = '和 Quorvantile 的连接断了，这一步可能没有完成，请看一眼再试';

export const AWAY = '连不上 Quorvantile，请确认它还开着、这台设备在同一个网络里，再试一次';

/** It is not the host that has refused a call: there was no way to it, or none back. */
export const isCutOff = (error: unknown) => [BROKEN, AWAY].includes(errorMessage(error));
