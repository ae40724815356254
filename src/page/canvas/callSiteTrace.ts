/**
 * Who asked for something that a diagnostic line reports: up to four frames of the call stack, from the caller of the
 * function that logs on.
 */
export function callSiteTrace(): string {
  const lines = (new Error().stack ?? '').split('\n').slice(3, 7);
  return lines.map((line) => line.trim()).join(' ← ');
}
