/** Small texts that several screens write the same way. */

export function collapseWhitespace(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

/** The text on one line, cut after n characters. */
export function clipOneLine(text: string, n: number): string {
  const line = collapseWhitespace(text);
  return line.length > n ? `${line.slice(0, n)}…` : line;
}

export function errorMessage(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** What went wrong in a call of the host, without the wrapping that a desktop shell puts around its message. */
export function cleanChannelError(error: unknown, fallback = ''): string {
  const message = errorMessage(error).replace(/^Error invoking remote method '[^']*':\s*(?:Error:\s*)?/, '');
  return message || fallback;
}
