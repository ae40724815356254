import { log } from '../../shared/log.ts';

/**
 * The standard handler: a failure is logged once under the channel's label and reaches the caller as it is. `about` gives
 * what the log line names besides, as the id that the call was about.
 */
export function guarded<A extends unknown[], R>(
  label: string,
  run: (...args: A) => R,
  about: (...args: A) => unknown[] = () => [],
): (...args: A) => R {
  const fail = (args: A, error: unknown): never => {
    log.error(`[IPC] ${label} failed:`, ...about(...args), error);
    throw error;
  };
  return (...args) => {
    try {
      const result = run(...args);
      if (result instanceof Promise) return result.catch((error) => fail(args, error)) as R;
      return result;
    } catch (error) {
      return fail(args, error);
    }
  };
}
