import type { AsrCredentials, AsrStreamHandlers } from './provider.ts';
import { type StreamProfile, VolcanoAsrStream } from './VolcanoAsrStream.ts';
import {
  AsrHandshakeError,
  asrCredentialsKey,
  type FailedAttempts,
  HANDSHAKE_REFUSED,
  noteFailure,
  probeAsrEndpoints,
  shortResourceId,
  summarizeAttempts,
  VOLCANO_ASR_RESOURCE_IDS,
} from './volcanoService.ts';

const VOLCANO_STREAM_ENDPOINTS = ['bigmodel_async', 'bigmodel'] as const;

const PROFILES: StreamProfile[] = VOLCANO_STREAM_ENDPOINTS.flatMap((endpoint) =>
  VOLCANO_ASR_RESOURCE_IDS.map((tier) => ({ endpoint, tier })),
);

/** What worked last, by the key of the credentials. */
const streamProfileCache = new Map<string, StreamProfile>();

/** Tries one way after another until the service takes the credentials. */
export async function openVolcanoAsrStream(
  credentials: AsrCredentials,
  handlers: AsrStreamHandlers,
  signal: AbortSignal,
): Promise<VolcanoAsrStream> {
  const key = asrCredentialsKey(credentials);
  const known = streamProfileCache.get(key);
  const profiles = known ? [known, ...PROFILES.filter((profile) => profile !== known)] : PROFILES;
  const failures: FailedAttempts = new Map();
  const refused: StreamProfile[] = [];
  for (const profile of profiles) {
    if (signal.aborted) throw new Error('豆包流式识别已中止');
    const stream = new VolcanoAsrStream(credentials, profile, handlers, signal);
    try {
      await stream.ready;
      streamProfileCache.set(key, profile);
      return stream;
    } catch (error) {
      if (!(error instanceof AsrHandshakeError)) throw error;
      noteFailure(failures, error.message, labelOf(profile));
      if (error.message === HANDSHAKE_REFUSED) refused.push(profile);
    }
  }
  const probes = await probeRefused(credentials, refused, signal);
  const reasons = `WebSocket 这侧：${summarizeAttempts(failures, profiles.length, '组')}`;
  const lastTried = labelOf(profiles.at(-1)!);
  throw new Error(`豆包流式语音识别连不上：${[...probes, reasons].join('｜')} (末次试 ${lastTried})`);
}

function labelOf({ endpoint, tier }: StreamProfile): string {
  return `${endpoint}+${shortResourceId(tier)}`;
}

/** A line for each endpoint that refused. */
async function probeRefused(
  credentials: AsrCredentials,
  refused: StreamProfile[],
  signal: AbortSignal,
): Promise<string[]> {
  const lines: string[] = [];
  for (const endpoint of new Set(refused.map((profile) => profile.endpoint))) {
    const tiers = refused.filter((profile) => profile.endpoint === endpoint).map(({ tier }) => tier);
    lines.push(await probeAsrEndpoints(credentials, endpoint, tiers, signal));
  }
  return lines.filter((line) => line !== '');
}
