import { log } from '../../shared/log.ts';

type Handler = (...args: never[]) => unknown;

/** These are named by their verb alone in the log; all others by their whole name. */
const SHORT_LABELS = /^(?:db|settings|ai):/;

/** How many of a call's first arguments, such as ids, stand beside its failure in the log. */
const LOGGED_ARGUMENTS: Record<string, number> = { 'prompts:blueprint': 1, 'prompts:set': 2 };

/** A failure of a channel is logged once, and reaches the caller as it is. */
export function guarded(channel: string, run: Handler): Handler {
  const label = channel.replace(SHORT_LABELS, '');
  const fail = (args: unknown[], error: unknown): never => {
    log.error(`[IPC] ${label} failed:`, ...args.slice(0, LOGGED_ARGUMENTS[channel] ?? 0), error);
    throw error;
  };
  return (...args) => {
    try {
      const result = run(...args);
      return result instanceof Promise ? result.catch((error) => fail(args, error)) : result;
    } catch (error) {
      return fail(args, error);
    }
  };
}
