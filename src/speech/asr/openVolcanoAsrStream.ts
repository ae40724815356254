import { createAttempts } from './attempts.ts';
import type { AsrCredentials, AsrStreamHandlers } from './provider.ts';
import { type StreamProfile, VolcanoAsrStream } from './VolcanoAsrStream.ts';
import {
  probeAsrEndpoints,
  shortResourceId,
  summarizeAttempts,
  VOLCANO_ASR_RESOURCE_IDS,
} from './volcanoService.ts';

const VOLCANO_STREAM_ENDPOINTS = ['bigmodel_async', 'bigmodel'] as const;

const PROFILES: StreamProfile[] = VOLCANO_STREAM_ENDPOINTS.flatMap((endpoint) =>
  VOLCANO_ASR_RESOURCE_IDS.map((tier) => ({ endpoint, tier })),
);

const streamProfileCache = new Map<string, StreamProfile>();
const tryProfiles = createAttempts(PROFILES, labelOf, streamProfileCache);

export function openVolcanoAsrStream(
  credentials: AsrCredentials,
  handlers: AsrStreamHandlers,
  signal: AbortSignal,
): Promise<VolcanoAsrStream> {
  return tryProfiles(
    credentials,
    async (profile) => {
      if (signal.aborted) throw new Error('豆包流式识别已中止');
      const stream = new VolcanoAsrStream(credentials, profile, handlers, signal);
      await stream.ready;
      return stream;
    },
    async ({ failures, refused, tried }) => {
      const probes = await probeRefused(credentials, refused, signal);
      const reasons = `WebSocket 这侧：${summarizeAttempts(failures, tried.length, '组')}`;
      const lastTried = labelOf(tried.at(-1)!);
      return `豆包流式语音识别连不上：${[...probes, reasons].join('｜')} (末次试 ${lastTried})`;
    },
  );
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
