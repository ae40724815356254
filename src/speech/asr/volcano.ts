/** Recognition by the volcano service: as a stream, or of one utterance. */
import { randomUUID } from 'node:crypto';
import { openVolcanoAsrStream } from './openVolcanoAsrStream.ts';
import type { AsrCredentials, AsrProvider } from './provider.ts';
import { readUtterance } from './utterance.ts';
import { utteranceFrames, volcanoAsrOnce } from './volcanoAsrOnce.ts';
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

const VOLCANO_ONESHOT_MAX_SECONDS = 60;

/** What worked last, by the key of the credentials. */
const oneshotTierCache = new Map<string, string>();

export const volcanoAsrProvider: AsrProvider = {
  id: 'volcano',
  missingCredentials: ({ apiKey, appId, token }) => {
    if (apiKey !== '') return [];
    return [...(appId === '' ? ['AppID'] : []), ...(token === '' ? ['Access Token'] : [])];
  },
  transcribe: async (credentials, wav, signal) => {
    const { pcm, seconds } = readUtterance(wav);
    if (pcm.length === 0) return '';
    if ((seconds ?? 0) > VOLCANO_ONESHOT_MAX_SECONDS) {
      throw new Error(
        `音频约 ${Math.round(seconds!)} 秒，超过豆包一句话识别的上限（本实现按 ${VOLCANO_ONESHOT_MAX_SECONDS} 秒拦）`,
      );
    }
    return transcribePcm(credentials, pcm, signal);
  },
  openStream: openVolcanoAsrStream,
};

/** Tries one tier after another until the service takes the credentials. */
async function transcribePcm(
  credentials: AsrCredentials,
  pcm: Uint8Array,
  signal: AbortSignal,
): Promise<string> {
  const key = asrCredentialsKey(credentials);
  const known = oneshotTierCache.get(key);
  const others = VOLCANO_ASR_RESOURCE_IDS.filter((tier) => tier !== known);
  const tiers = known ? [known, ...others] : others;
  const frames = utteranceFrames(pcm);
  const failures: FailedAttempts = new Map();
  const refused: string[] = [];
  let requestId = '';
  for (const tier of tiers) {
    requestId = randomUUID();
    try {
      const text = await volcanoAsrOnce(credentials, frames, tier, requestId, signal);
      oneshotTierCache.set(key, tier);
      return text;
    } catch (error) {
      if (!(error instanceof AsrHandshakeError)) throw error;
      noteFailure(failures, error.message, shortResourceId(tier));
      if (error.message === HANDSHAKE_REFUSED) refused.push(tier);
    }
  }
  const probes = await probeAsrEndpoints(credentials, 'bigmodel_nostream', refused, signal);
  const reasons = `WebSocket 这侧：${summarizeAttempts(failures, tiers.length)}`;
  throw new Error(`豆包语音识别失败：${probes && `${probes}｜`}${reasons} (末次 req ${requestId})`);
}
