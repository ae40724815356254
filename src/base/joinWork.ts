/** Starts work that makes no sense twice at a time. Whoever asks for the same meanwhile joins it. */
export function joinWork<Key, T>(
  underWay: Map<Key, Promise<T>>,
  key: Key,
  work: () => Promise<T>,
): Promise<T> {
  const promise = underWay.get(key) ?? work().finally(() => underWay.delete(key));
  underWay.set(key, promise);
  return promise;
}
