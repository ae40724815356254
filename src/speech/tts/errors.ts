/** Failures of a synthesis as texts: the text decides whether trying again makes sense. */

export function ttsErrorText(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const { name, message, cause } = error;
  if (name === 'AbortError' || message === 'This operation was aborted') return 'TTS 请求超时';
  if (!(cause instanceof Error)) return message;
  const { code } = cause as NodeJS.ErrnoException;
  // An aborted request has a number for a code, which says nothing.
  const reason = typeof code === 'string' ? code : cause.message;
  return reason === '' ? message : `${message}（${reason}）`;
}

const RETRYABLE = [
  /fetch failed|ECONNRESET|ECONNREFUSED|ETIMEDOUT|EAI_AGAIN|ENOTFOUND|socket hang up/,
  /超时|音频下载失败|TTS 429|TTS 5\d\d/,
  // More at a time than the account may: the stream of a cloned voice says so with status 200.
  /types: concurrency/,
];

/** The trial is used up, which some services tell like a limit that passes. */
const FINAL = /_lifetime/;

export function isRetryableTtsError(text: string): boolean {
  return !FINAL.test(text) && RETRYABLE.some((pattern) => pattern.test(text));
}
