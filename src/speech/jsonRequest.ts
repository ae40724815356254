import { isRecord } from '../shared/looseValues.ts';

export interface ServiceAnswer {
  ok: boolean;
  status: number;
  /** Empty when the answer was no JSON object. */
  fields: Record<string, unknown>;
}

export async function postJson(
  url: string,
  headers: Record<string, string>,
  body: object,
  signal?: AbortSignal,
): Promise<ServiceAnswer> {
  const response = await fetch(url, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...headers },
    body: JSON.stringify(body),
    signal,
    // Keys stand also in bodies, which would go along to wherever a service sends us on.
    redirect: 'error',
  });
  return { ok: response.ok, status: response.status, fields: jsonFields(await response.text()) };
}

function jsonFields(text: string): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : {};
  } catch {
    return {};
  }
}
