/** For tests. */
import { vi } from 'vitest';

/** Asks again until it has come true; a busy computer takes its time. */
export function eventually<T>(check: () => T | Promise<T>): Promise<T> {
  return vi.waitFor(check, { timeout: 20_000, interval: 20 });
}
