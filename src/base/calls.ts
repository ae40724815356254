/** The host's half of its talk with a page, whatever carries it: takes a call to the channel table and words the answer. */
import { randomUUID } from 'node:crypto';
import { unpackBinary } from '../shared/api/binary.ts';
import type { HostAnswer, PageMessage } from '../shared/api/messages.ts';
import { errorMessage } from '../shared/errorMessage.ts';

export type HandlerTable = Record<string, (...args: never[]) => unknown>;

/** Characters. Longer answers are fetched, so that shorter ones and events don't queue up behind them. */
const SHORT_ANSWER = 100_000;
/** A page fetches at once. Those that have gone meanwhile must not fill the memory. */
const KEPT_MS = 60_000;
const KEPT_CHARACTERS = 200_000_000;

/** Oldest first. */
const longAnswers = new Map<string, string>();
let keptCharacters = 0;

/** Only what the table itself holds: every object also has a "constructor". */
export function hasChannel(handlers: HandlerTable, channel: string): boolean {
  return Object.hasOwn(handlers, channel);
}

/** The arguments may carry packed bytes. */
export function callChannel(handlers: HandlerTable, channel: string, args: unknown): unknown {
  if (!hasChannel(handlers, channel)) throw new Error(`未知通道: ${channel}`);
  return handlers[channel]!(...((Array.isArray(args) ? unpackBinary(args) : []) as never[]));
}

/** The handler starts before this returns, so calls are handled in the order in which they come. */
export async function answerCall(
  handlers: HandlerTable,
  { id, channel, args }: PageMessage & { id: number },
): Promise<string> {
  const word = (answer: HostAnswer) => JSON.stringify(answer);
  try {
    const result = JSON.stringify(await callChannel(handlers, channel, args));
    if (result === undefined) return word({ id });
    if (result.length > SHORT_ANSWER) return word({ id, resultAt: keepLongAnswer(result) });
    return `{"id":${id},"result":${result}}`;
  } catch (error) {
    return word({ id, error: errorMessage(error) });
  }
}

export function keepLongAnswer(text: string): string {
  const path = `/api/answers/${randomUUID()}`;
  longAnswers.set(path, text);
  keptCharacters += text.length;
  for (const oldest of longAnswers.keys()) {
    if (keptCharacters <= KEPT_CHARACTERS || oldest === path) break;
    takeLongAnswer(oldest);
  }
  setTimeout(() => takeLongAnswer(path), KEPT_MS).unref();
  return path;
}

/** The JSON text of an answer, once. */
export function takeLongAnswer(path: string): string | undefined {
  const text = longAnswers.get(path);
  if (longAnswers.delete(path)) keptCharacters -= text!.length;
  return text;
}
