/** Keys in the clear, held while a request or a stream uses them; what a service has no use for is empty. */
export interface AsrCredentials {
  provider: 'dashscope' | 'volcano';
  apiKey: string;
  appId: string;
  token: string;
}

export interface AsrStreamHandlers {
  /** `committed` stays as it is; `partial` may still change. */
  onText: (committed: string, partial: string) => void;
  onDied: (reason: string) => void;
}

/** An open recognition: audio goes in while text comes out. */
export interface AsrStream {
  push: (pcm: Uint8Array) => void;
  /** The whole text, once the last words are understood. */
  finish: () => Promise<string>;
  close: () => void;
}

export interface AsrProvider {
  id: AsrCredentials['provider'];
  /** In the words of the settings. */
  missingCredentials: (credentials: AsrCredentials) => string[];
  /** The text of one utterance, a WAV file. */
  transcribe: (credentials: AsrCredentials, wav: Uint8Array, signal: AbortSignal) => Promise<string>;
  openStream?: (
    credentials: AsrCredentials,
    handlers: AsrStreamHandlers,
    signal: AbortSignal,
  ) => Promise<AsrStream>;
}
