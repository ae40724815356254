import { isRecord } from '../../shared/looseValues.ts';

/**
 * The newer value, in which everything that has not changed is still the same object. A list then draws only its changed
 * rows again, and the others keep their focus and what is typed in them.
 */
export function keepSame<T>(before: T | undefined, after: T): T {
  if (Array.isArray(before) && Array.isArray(after)) {
    const known = new Map(before.map((entry) => [JSON.stringify(entry), entry]));
    const merged = after.map((entry) => known.get(JSON.stringify(entry)) ?? entry);
    const isSame = merged.length === before.length && merged.every((entry, place) => entry === before[place]);
    return isSame ? before : (merged as T);
  }
  if (isRecord(before) && isRecord(after)) {
    const merged = Object.entries(after).map(
      ([name, value]) => [name, keepSame(before[name], value)] as const,
    );
    const isSame =
      merged.length === Object.keys(before).length && merged.every(([name, value]) => value === before[name]);
    return isSame ? before : (Object.fromEntries(merged) as T);
  }
  return after;
}
