/** Aborts what runs when the time is up: requests together with their answers' bodies. */
export async function withinTime<T>(
  milliseconds: number,
  run: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const abort = new AbortController();
  const timer = setTimeout(() => abort.abort(), milliseconds);
  try {
    return await run(abort.signal);
  } finally {
    clearTimeout(timer);
  }
}
