import type { TtsProviderId } from '../../shared/records/speech.ts';
import { withAdvice } from '../withAdvice.ts';

/** All in the clear; what a provider has no use for is empty. */
export interface TtsCredentials {
  model: string;
  voice: string;
  apiKey: string;
  appId: string;
  token: string;
}

export interface TtsProvider {
  id: TtsProviderId;
  /** What is still to be entered, in the words of the settings. */
  missingCredentials: (credentials: TtsCredentials) => string[];
  /** Tells the audio of one voice from that of another; new keys speak with the same voice. */
  namespace: (credentials: TtsCredentials) => string;
  /** A WAV file, whose sizes may be wrong. */
  synthesize: (credentials: TtsCredentials, text: string) => Promise<Uint8Array>;
}

/** The status stands in the text, since it decides whether the request is tried again. */
export function ttsRefusal(status: number, code: unknown, message: unknown): Error {
  return new Error(withAdvice(`TTS ${status} ${code ?? ''}: ${message ?? ''}`));
}
