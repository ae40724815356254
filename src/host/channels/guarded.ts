import { countWrites } from '../../db/index.ts';
import { untilFree } from '../../db/otherPrograms.ts';
import { isHeldByOthers } from '../../db/passingFailure.ts';
import { explainStorageFailure } from '../../db/storageFailure.ts';
import type { Channel } from '../../shared/api/desktopApi.ts';
import { log } from '../../shared/log.ts';

type Handler = (...args: never[]) => unknown;

/** These are named by their verb alone in the log; all others by their whole name. */
const SHORT_LABELS = /^(?:db|settings|ai):/;

/** How many of a call's first arguments, such as ids, stand beside its failure in the log. */
const LOGGED_ARGUMENTS: Partial<Record<Channel, number>> = { 'prompts:blueprint': 1, 'prompts:set': 2 };

/** A lecture goes on in silence, and the microphone falls back to another way: nothing is broken. */
const WARNINGS: readonly Channel[] = [
  'tts:synthesize',
  'tts:audioSrc',
  'tts:warm',
  'asr:transcribe',
  'asr:streamOpen',
  'asr:streamPush',
  'asr:streamFinish',
  'asr:streamClose',
];

/** A failure of a channel is logged once, and reaches the caller in words that a user understands. */
export function guarded(channel: Channel, run: Handler): Handler {
  const label = channel.replace(SHORT_LABELS, '');
  const level = WARNINGS.includes(channel) ? 'warn' : 'error';
  const fail = (args: unknown[], error: unknown): never => {
    log[level](`[IPC] ${label} failed:`, ...args.slice(0, LOGGED_ARGUMENTS[channel] ?? 0), error);
    throw explainStorageFailure(error);
  };
  return (...args) => {
    let written = 0;
    const recover = (error: unknown) => {
      if (!isHeldByOthers(error) || countWrites() !== written) return fail(args, error);
      // It has written nothing yet, and begins anew.
      return untilFree()
        .then(() => run(...args))
        .catch((again) => fail(args, again));
    };
    try {
      written = countWrites();
      const result = run(...args);
      return result instanceof Promise ? result.catch(recover) : result;
    } catch (error) {
      return recover(error);
    }
  };
}
