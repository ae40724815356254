import { errorMessage } from '../../shared/errorMessage.ts';
import { withAdvice } from '../withAdvice.ts';
import { withinTime } from '../withinTime.ts';
import { withoutKeys } from '../withoutKeys.ts';
import type { AsrCredentials } from './provider.ts';
import { ASR_PROVIDER_LABELS, ASR_PROVIDERS } from './providers.ts';

const ASR_TIMEOUTS_MS = { dashscope: 30_000, volcano: 15_000 };

/** The text of one utterance, a WAV file; empty without a request when there is no sound. */
export async function transcribeOnce(credentials: AsrCredentials, wav: Uint8Array): Promise<string> {
  if (wav.length === 0) return '';
  const { provider } = credentials;
  const timeout = ASR_TIMEOUTS_MS[provider];
  return withinTime(timeout, async (signal) => {
    try {
      return await ASR_PROVIDERS[provider].transcribe(credentials, wav, signal);
    } catch (error) {
      throw new Error(
        signal.aborted
          ? `${ASR_PROVIDER_LABELS[provider]}识别超时，${timeout}ms 内没拿到结果`
          : withAdvice(withoutKeys(errorMessage(error), credentials)),
      );
    }
  });
}
