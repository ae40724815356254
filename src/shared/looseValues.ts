/** Reads values that may be anything: a model's answer, a stored setting, what a page has sent. */

/** Empty for anything but a text. */
export function asText(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

export function trimmedText(value: unknown): string {
  return asText(value).trim();
}

/** What somebody has said in a text box. Several lines keep the indent of the first: they may be a program. */
export function typedText(value: unknown): string {
  const text = asText(value)
    .replace(/^\s*\n/, '')
    .trimEnd();
  return text.includes('\n') ? text : text.trim();
}

/** Models write short answers as numbers too. */
export function textOrNumber(value: unknown): string {
  return typeof value === 'number' ? String(value) : trimmedText(value);
}

export function isNumber(value: unknown): value is number {
  return Number.isFinite(value);
}

/** A list is none. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
