/** Models copy titles loosely: two that differ only in case and outer blanks mean the same. */
export function titleKey(title: unknown): string {
  return title === null || title === undefined ? '' : String(title).trim().toLowerCase();
}
