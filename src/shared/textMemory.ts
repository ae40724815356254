/**
 * A pure reader of long texts that remembers what it made of them: searches and layouts ask for the same texts again and
 * again. It keeps texts up to a total length, and forgets the oldest first.
 */
export function rememberByText<T>(
  read: (text: string) => T,
  maxChars: number,
): (text: string | undefined) => T {
  const known = new Map<string, T>();
  let chars = 0;
  return (text = '') => {
    if (known.has(text)) return known.get(text)!;
    const result = read(text);
    known.set(text, result);
    chars += text.length;
    for (const oldest of known.keys()) {
      if (chars <= maxChars) break;
      known.delete(oldest);
      chars -= oldest.length;
    }
    return result;
  };
}
