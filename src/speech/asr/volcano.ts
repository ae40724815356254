/** Recognition by the volcano service: as a stream, or of one utterance. */
import { randomUUID } from 'node:crypto';
import { createAttempts } from './attempts.ts';
import { openVolcanoAsrStream } from './openVolcanoAsrStream.ts';
import type { AsrCredentials, AsrProvider } from './provider.ts';
import { readUtterance } from './utterance.ts';
import { utteranceFrames, volcanoAsrOnce } from './volcanoAsrOnce.ts';
import {
  probeAsrEndpoints,
  shortResourceId,
  summarizeAttempts,
  VOLCANO_ASR_RESOURCE_IDS,
} from './volcanoService.ts';

const VOLCANO_ONESHOT_MAX_SECONDS = 60;

const oneshotTierCache = new Map<string, string>();
const tryTiers = createAttempts(VOLCANO_ASR_RESOURCE_IDS, shortResourceId, oneshotTierCache);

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

function transcribePcm(credentials: AsrCredentials, pcm: Uint8Array, signal: AbortSignal): Promise<string> {
  const frames = utteranceFrames(pcm);
  let requestId = '';
  return tryTiers(
    credentials,
    (tier) => {
      requestId = randomUUID();
      return volcanoAsrOnce(credentials, frames, tier, requestId, signal);
    },
    async ({ failures, refused, tried }) => {
      const probes = await probeAsrEndpoints(credentials, 'bigmodel_nostream', refused, signal);
      const reasons = `WebSocket 这侧：${summarizeAttempts(failures, tried.length)}`;
      return `豆包语音识别失败：${probes && `${probes}｜`}${reasons} (末次 req ${requestId})`;
    },
  );
}
