/** Starts work that makes no sense twice at a time. Whoever asks for the same meanwhile joins it. */
export function joinWork<T>(
  underWay: Map<number, Promise<T>>,
  id: number,
  work: () => Promise<T>,
): Promise<T> {
  const promise = underWay.get(id) ?? work().finally(() => underWay.delete(id));
  underWay.set(id, promise);
  return promise;
}
