/** A stored list of texts. A damaged one is empty: it must not hide all other rows. */
export function parseTextList(json: string): string[] {
  try {
    const list = JSON.parse(json);
    return Array.isArray(list) ? list.filter((item) => typeof item === 'string') : [];
  } catch {
    return [];
  }
}
