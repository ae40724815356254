import type { RunningHost } from '../e2e/host.ts';

/** Another device that asks one thing after the other; in the end it tells how long the slowest answer took. */
export function watchCalls({ invoke }: RunningHost) {
  let longest = 0;
  let watching = true;
  const done = (async () => {
    while (watching) {
      const start = performance.now();
      await invoke('db:getMindmap', 1);
      longest = Math.max(longest, performance.now() - start);
    }
  })();
  return {
    async end(): Promise<number> {
      watching = false;
      await done;
      return longest;
    },
  };
}
