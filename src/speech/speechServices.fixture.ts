/** For tests: an empty user folder, the fake speech services and the fake gateway of the built-in one. */
import { afterEach, beforeEach, vi } from 'vitest';
import { type FakeSpeech, startSpeechServices } from '../../fakes/speech.ts';
import { useGateway } from '../builtin/gateway.fixture.ts';

export function useSpeechServices() {
  const gateway = useGateway();
  let speech: FakeSpeech;
  beforeEach(async () => {
    speech = await startSpeechServices();
    vi.stubEnv('QUORVANTILE_DASHSCOPE_URL', speech.url);
    vi.stubEnv('QUORVANTILE_VOLCANO_SPEECH_URL', speech.url);
  });
  afterEach(() => speech.close());
  return { gateway, speech: () => speech };
}
