/**
 * The way to the host for browsers that refuse its socket, as iPhones do while nobody vouches for the certificate: each
 * call is a request, and the events come over a stream.
 */
import { SIGN_EVERY_MS } from '../shared/api/messages.ts';
import { BROKEN, type OpenLine, PATIENCE_MS } from './line.ts';

export const openRequestLine: OpenLine = (hear, onEnd) =>
  new Promise((resolve, reject) => {
    const stream = new EventSource('/api/events');
    let end = () => reject(new Error('The event stream could not be opened'));
    let patience: ReturnType<typeof setTimeout> | undefined;
    let heardAt = 0;

    const close = () => {
      clearTimeout(patience);
      stream.close();
      end();
    };
    const awaitSign = (ms: number) => {
      clearTimeout(patience);
      patience = setTimeout(close, ms);
    };
    const noteSign = () => {
      heardAt = Date.now();
      awaitSign(SIGN_EVERY_MS + PATIENCE_MS);
    };
    /** What the host has said while the device slept comes at once, or never. */
    const check = () => {
      if (Date.now() - heardAt > SIGN_EVERY_MS) awaitSign(PATIENCE_MS);
    };

    awaitSign(PATIENCE_MS);
    stream.onopen = () => {
      noteSign();
      end = onEnd;
      resolve({ send: async (text, id) => hear({ id, ...(await request(text)) }), check });
    };
    stream.onmessage = ({ data }) => {
      noteSign();
      if (data) hear(JSON.parse(data));
    };
    stream.onerror = close;
  });

async function request(call: string): Promise<{ result: unknown } | { error: string }> {
  const headers = { 'Content-Type': 'application/json' };
  const response = await fetch('/api/invoke', { method: 'POST', headers, body: call }).catch(() => null);
  if (!response) return { error: BROKEN };
  const answer = await response.json().catch(() => ({ error: `请求失败（HTTP ${response.status}）` }));
  return answer?.ok === true ? { result: answer.result } : { error: answer?.error || '请求失败' };
}
