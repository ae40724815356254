/**
 * A browser page's connection to the host. It comes back by itself, also on a phone that slept. Nothing is ever sent
 * twice: a call that was under way at a break fails, since the host may have done what it asks.
 */
import { UPLOADED_CALL } from '../shared/api/messages.ts';
import type { Conversation } from './conversation.ts';
import { uploadFile } from './filePicker.ts';
import { AWAY, BROKEN, type Line, lookForHost } from './line.ts';
import { openRequestLine } from './requestLine.ts';
import { openSocketLine } from './socketLine.ts';

const RETRY_MS = 2000;
/** Characters, each of three bytes at most: the host's socket takes 4 MiB at once. Longer calls go up as a file. */
const LONG_CALL = 1_000_000;

/** Returns the function that brings a call to the host, each in its turn. */
export function connectToHost(
  { hear, breakOff }: Conversation,
  onReturn: () => void,
): (text: string, id?: number) => Promise<void> {
  let line: Promise<Line>;
  let turn: Promise<unknown>;
  let retry: ReturnType<typeof setTimeout> | undefined;
  let takesSockets = false;
  let wasAway = false;

  const leave = (reason: string) => {
    wasAway = true;
    retry = setTimeout(connect, RETRY_MS);
    breakOff(reason);
  };
  const openLine = async () => {
    const onEnd = () => leave(BROKEN);
    try {
      const socket = await openSocketLine(hear, onEnd);
      takesSockets = true;
      return socket;
    } catch (error) {
      if (takesSockets) throw error;
      return openRequestLine(hear, onEnd);
    }
  };
  const connect = () => {
    clearTimeout(retry);
    retry = undefined;
    // Firefox lets a socket wait the longer the more before it have failed, up to a minute.
    line = wasAway ? lookForHost().then(openLine) : openLine();
    turn = line.then(
      () => {
        if (wasAway) onReturn();
        wasAway = false;
      },
      () => leave(AWAY),
    );
  };
  /** People come back to the page long before the next attempt, or before a dead connection is found out. */
  const wake = () => {
    if (document.visibilityState === 'hidden') return;
    if (retry) connect();
    else line.then(({ check }) => check(), ignore);
  };
  document.addEventListener('visibilitychange', wake);
  window.addEventListener('online', wake);
  connect();

  return (text, id = 0) => {
    if (retry) connect();
    const current = line;
    const sent = turn.then(async () => {
      const { send } = await current;
      send(text.length > LONG_CALL ? await uploadCall(text, id) : text, id);
    });
    turn = sent.catch(ignore);
    return sent;
  };
}

async function uploadCall(text: string, id: number): Promise<string> {
  const answer = await uploadFile('call.json', new Blob([text])).catch(() => ({ error: BROKEN }));
  if ('error' in answer) throw new Error(answer.error);
  return JSON.stringify({ id, channel: UPLOADED_CALL, args: [answer.filepath] });
}

function ignore(): void {}
