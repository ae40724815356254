import { log } from '../../shared/log.ts';

interface GuardOptions<A extends unknown[]> {
  level?: 'warn' | 'error';
  /** Logs the error's text alone, where the rest would only be noise. */
  messageOnly?: boolean;
  /** What the log line names besides the label, as the id that the call was about. */
  about?: (...args: A) => unknown[];
}

/** The standard handler: a failure is logged once under the channel's label and reaches the caller as it is. */
export function guarded<A extends unknown[], R>(
  label: string,
  run: (...args: A) => R,
  options: GuardOptions<A> = {},
): (...args: A) => R {
  const fail = (args: A, error: unknown): never => {
    const shown = options.messageOnly && error instanceof Error ? error.message : error;
    log[options.level ?? 'error'](`[IPC] ${label} failed:`, ...(options.about?.(...args) ?? []), shown);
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
