import type { TtsConfigPatch, TtsConfigView } from '../records/speech.ts';

/** An agent speaks with its own voice if it has one; without an agent the voice of the settings speaks. */
export interface SpeechChannels {
  'tts:getConfig': () => TtsConfigView;
  'tts:setConfig': (patch: TtsConfigPatch) => TtsConfigView;
  /** A WAV file as a data URL. */
  'tts:synthesize': (text: string, agentId?: number | null) => { dataUrl: string };
  /** A path on the local web server, such as "/tts/….wav". */
  'tts:audioSrc': (text: string, agentId?: number | null) => { src: string };
  /** Has the audio made ahead; false when that failed. */
  'tts:warm': (text: string, agentId?: number | null) => boolean;
  /** The text of one utterance, given as a WAV file. */
  'asr:transcribe': (audio: Uint8Array) => string;
  /** Answers the stream's id, which its events carry. */
  'asr:streamOpen': () => string;
  /** Takes 16 kHz, 16-bit mono PCM. */
  'asr:streamPush': (id: string, audio: Uint8Array) => boolean;
  /** Ends the stream and answers its whole text. */
  'asr:streamFinish': (id: string) => string;
  'asr:streamClose': (id: string) => boolean;
}
