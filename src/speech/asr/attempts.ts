import type { AsrCredentials } from './provider.ts';
import {
  AsrHandshakeError,
  asrCredentialsKey,
  type FailedAttempts,
  HANDSHAKE_REFUSED,
  noteFailure,
} from './volcanoService.ts';

/** How every way has failed. */
interface Refusal<Way> {
  failures: FailedAttempts;
  /** Those that the service itself has turned down. */
  refused: Way[];
  /** All of them, in the order in which they were tried. */
  tried: readonly Way[];
}

/**
 * Nobody can tell which way the user has paid for: one after another is tried until the service takes the credentials,
 * and that one comes first the next time.
 */
export function createAttempts<Way>(
  ways: readonly Way[],
  labelOf: (way: Way) => string,
  /** By the key of the credentials. */
  lastAccepted: Map<string, Way>,
) {
  return async <Result>(
    credentials: AsrCredentials,
    attempt: (way: Way) => Promise<Result>,
    explain: (refusal: Refusal<Way>) => Promise<string>,
  ): Promise<Result> => {
    const key = asrCredentialsKey(credentials);
    const known = lastAccepted.get(key);
    const tried = known === undefined ? ways : [known, ...ways.filter((way) => way !== known)];
    const failures: FailedAttempts = new Map();
    const refused: Way[] = [];
    for (const way of tried) {
      try {
        const result = await attempt(way);
        lastAccepted.set(key, way);
        return result;
      } catch (error) {
        if (!(error instanceof AsrHandshakeError)) throw error;
        noteFailure(failures, error.message, labelOf(way));
        if (error.message === HANDSHAKE_REFUSED) refused.push(way);
      }
    }
    throw new Error(await explain({ failures, refused, tried }));
  };
}
