/** How to reach the recognition of the volcano service, and what its refusals mean. */
import { createHash, randomUUID } from 'node:crypto';
import { WebSocket } from 'ws';
import { volcanoSpeechUrl } from '../../endpoints/speechAddresses.ts';
import { errorMessage } from '../../shared/errorMessage.ts';
import { isRecord, trimmedText } from '../../shared/looseValues.ts';
import { withinTime } from '../withinTime.ts';
import { withoutKeys } from '../withoutKeys.ts';
import type { AsrCredentials } from './provider.ts';

/** An account has booked some of these, and only the service knows which: they are tried in this order. */
export const VOLCANO_ASR_RESOURCE_IDS = [
  'volc.seedasr.sauc.duration',
  'volc.bigasr.sauc.duration',
  'volc.seedasr.sauc.concurrent',
  'volc.bigasr.sauc.concurrent',
];

/** What the page records. */
export const PCM_FORMAT = { format: 'pcm', codec: 'raw', rate: 16_000, bits: 16, channel: 1 };

const ASR_PROBE_TIMEOUT_MS = 1200;
/** Where the network has gone, a new connection would else hang for minutes, and what is said be lost unnoticed. */
const ASR_HANDSHAKE_TIMEOUT_MS = 7000;

export const HANDSHAKE_REFUSED = '握手被拒';

/** A connection that failed, after which another way may still work. */
export class AsrHandshakeError extends Error {
  override readonly name = 'AsrHandshakeError';
}

export type VolcanoAsrEndpoint = 'bigmodel_async' | 'bigmodel' | 'bigmodel_nostream';

function asrUrl(endpoint: VolcanoAsrEndpoint): string {
  return `${volcanoSpeechUrl()}/api/v3/sauc/${endpoint}`;
}

export function connectVolcanoAsr(
  credentials: AsrCredentials,
  endpoint: VolcanoAsrEndpoint,
  tier: string,
  requestId: string = randomUUID(),
): WebSocket {
  return new WebSocket(asrUrl(endpoint).replace(/^http/, 'ws'), {
    headers: volcanoAsrHeaders(credentials, tier, requestId),
    handshakeTimeout: ASR_HANDSHAKE_TIMEOUT_MS,
    perMessageDeflate: false,
  });
}

function volcanoAsrHeaders(
  { apiKey, appId, token }: AsrCredentials,
  tier: string,
  requestId: string,
): Record<string, string> {
  const keys: Record<string, string> =
    apiKey === '' ? { 'X-Api-App-Key': appId, 'X-Api-Access-Key': token } : { 'X-Api-Key': apiKey };
  return {
    'X-Api-Sequence': '-1',
    ...keys,
    'X-Api-Request-Id': requestId,
    'X-Api-Resource-Id': tier,
  };
}

/** Names credentials without holding them. */
export function asrCredentialsKey({ apiKey, appId, token }: AsrCredentials): string {
  return createHash('sha256')
    .update(apiKey || `${appId}:${token}`)
    .digest('hex');
}

export function shortResourceId(tier: string): string {
  return tier.replace(/^volc\./, '');
}

/** A refused WebSocket doesn't tell why; the answer to a plain request does. */
export async function probeAsrEndpoints(
  credentials: AsrCredentials,
  endpoint: VolcanoAsrEndpoint,
  tiers: string[],
  signal: AbortSignal,
): Promise<string> {
  const outcomes: FailedAttempts = new Map();
  for (const tier of tiers) {
    if (signal.aborted) break;
    noteFailure(outcomes, await probe(credentials, endpoint, tier), shortResourceId(tier));
  }
  return summarizeAttempts(outcomes, tiers.length);
}

async function probe(
  credentials: AsrCredentials,
  endpoint: VolcanoAsrEndpoint,
  tier: string,
): Promise<string> {
  try {
    return await withinTime(ASR_PROBE_TIMEOUT_MS, async (signal) => {
      const headers = volcanoAsrHeaders(credentials, tier, randomUUID());
      const response = await fetch(asrUrl(endpoint), { headers, signal, redirect: 'error' });
      const logId = response.headers.get('x-tt-logid');
      // Before it is cut: half a key would stay behind.
      const reason = httpErrorSnippet(withoutKeys(await response.text(), credentials));
      return `${response.status} ${reason}${logId ? ` logid ${logId}` : ''}`;
    });
  } catch (error) {
    return `探测没通：${errorMessage(error)}`;
  }
}

function httpErrorSnippet(body: string): string {
  const snippet = body.trim().slice(0, 160);
  try {
    const refusal: unknown = JSON.parse(snippet);
    if (!isRecord(refusal)) return snippet;
    const { error, message, error_message, msg } = refusal;
    return [error, message, error_message, msg].map(trimmedText).find(Boolean) ?? snippet;
  } catch {
    return snippet;
  }
}

/** What failed, by its reason. */
export type FailedAttempts = Map<string, string[]>;

export function noteFailure(failures: FailedAttempts, reason: string, label: string): void {
  failures.set(reason, [...(failures.get(reason) ?? []), label]);
}

export function summarizeAttempts(failures: FailedAttempts, attempts: number, unit = '档'): string {
  return [...failures]
    .map(([reason, labels]) => {
      const who = labels.length === attempts ? `${attempts} ${unit}都` : labels.join('、');
      return `${who}：${reason}`;
    })
    .join(' ｜ ');
}
