import { withoutSecret } from '../base/withoutSecret.ts';

/** For the words of a failure: services quote keys that they refuse, and `fetch` headers that it can't send. */
export function withoutKeys(text: string, { apiKey, token }: { apiKey: string; token: string }): string {
  return withoutSecret(withoutSecret(text, apiKey), token);
}
