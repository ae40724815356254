/** For tests, in the time of the fake timers: a microphone and a speech recognition, both in the test's hands. */
import { vi } from 'vitest';
import { ASR_SAMPLE_RATE } from './samples.ts';

const CHUNK_SECONDS = 0.1;

export function installMicrophone() {
  const port: { onmessage: ((event: { data: Float32Array }) => void) | null } = { onmessage: null };
  class Node {
    port = port;
    connect = (next: unknown) => next;
  }
  class Context {
    sampleRate = ASR_SAMPLE_RATE;
    audioWorklet = { addModule: async () => {} };
    createMediaStreamSource = () => new Node();
    resume = async () => {};
    close = async () => {};
  }
  vi.stubGlobal('AudioWorkletNode', Node);
  vi.stubGlobal('AudioContext', Context);
  vi.stubGlobal('navigator', {
    mediaDevices: {
      enumerateDevices: async () => [{ kind: 'audioinput', deviceId: 'a', label: '' }],
      getUserMedia: async () => ({ getTracks: () => [{ stop() {}, addEventListener() {} }] }),
    },
  });
  URL.createObjectURL = () => 'blob:';
  URL.revokeObjectURL = () => {};

  async function hear(seconds: number, loudness: number): Promise<void> {
    for (let chunk = 0; chunk < seconds / CHUNK_SECONDS; chunk++) {
      await vi.advanceTimersByTimeAsync(CHUNK_SECONDS * 1000);
      port.onmessage?.({ data: new Float32Array(CHUNK_SECONDS * ASR_SAMPLE_RATE).fill(loudness) });
    }
    await vi.advanceTimersByTimeAsync(0);
  }

  return {
    isOn: () => port.onmessage !== null,
    speak: (seconds: number) => hear(seconds, 0.3),
    keepQuiet: (seconds: number) => hear(seconds, 0),
  };
}

type Listener = (event: object) => void;

/** The host's `asr` channels. Each test says what the stream opened last understands. */
export function createRecognition() {
  const results = new Set<Listener>();
  const deaths = new Set<Listener>();
  const subscribeTo = (listeners: Set<Listener>) => (listener: Listener) => {
    listeners.add(listener);
    return () => listeners.delete(listener);
  };
  const tell = (listeners: Set<Listener>, event: object) => {
    for (const listener of listeners) listener({ id: `${asr.streamOpen.mock.calls.length}`, ...event });
  };
  const asr = {
    streamOpen: vi.fn(async () => `${asr.streamOpen.mock.calls.length}`),
    streamPush: vi.fn(async (_id: string, _pcm: Uint8Array) => true),
    streamFinish: vi.fn(async () => ''),
    streamClose: vi.fn(async () => true),
    transcribe: vi.fn(async (_wav: Uint8Array) => ''),
    onStreamResult: subscribeTo(results),
    onStreamDied: subscribeTo(deaths),
  };
  return {
    asr,
    understand: (committed: string, partial = '', more = {}) =>
      tell(results, { committed, partial, ...more }),
    breakStream: () => tell(deaths, { message: '连接被关' }),
  };
}
