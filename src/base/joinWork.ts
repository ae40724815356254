/**
 * Starts work that makes no sense twice at a time. Whoever asks for the same meanwhile joins it. Work that gives something
 * before it is over tells its end by `endOf`.
 */
export function joinWork<Key, Work>(
  underWay: Map<Key, Work>,
  key: Key,
  start: () => Work,
  endOf: (work: Work) => unknown = (work) => work,
): Work {
  const begun = underWay.get(key);
  if (begun !== undefined) return begun;
  const work = start();
  underWay.set(key, work);
  const forget = () => {
    if (underWay.get(key) === work) underWay.delete(key);
  };
  Promise.resolve(endOf(work)).then(forget, forget);
  return work;
}
