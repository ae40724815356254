/** Runs pieces of work one after another, in the order in which they were handed over; a failed one stops no other. */
export function createQueue() {
  let last: Promise<unknown> = Promise.resolve();
  return <T>(work: () => Promise<T>): Promise<T> => {
    const done = last.then(work);
    last = done.catch(() => {});
    return done;
  };
}

export type Queue = ReturnType<typeof createQueue>;
