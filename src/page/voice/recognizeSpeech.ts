/**
 * Turns what a microphone hears into a growing text: over a stream, which understands while the user speaks, or else
 * utterance by utterance. What is said while a stream opens is kept for it.
 */
import { createQueue } from '../../shared/queue.ts';
import { type AsrStreamConnection, connectAsrStream } from './asrStream.ts';
import type { MicrophoneCapture } from './microphone.ts';
import { joinRecognizedText } from './recognizedText.ts';
import { floatToWav } from './samples.ts';
import { VoiceSegmenter } from './VoiceSegmenter.ts';

const STREAM_OPEN_TIMEOUT_MS = 8000;

interface RecognitionEvents {
  /** All that was understood: what stays, and what may still change. */
  onText: (committed: string, partial: string) => void;
  /** An utterance gave no text: nothing was understood, or the recognition failed. */
  onMissed: (error?: unknown) => void;
}

/** A stream that breaks is opened again so many times; the text then begins anew. */
export function recognizeSpeech(
  capture: MicrophoneCapture,
  { onText, onMissed }: RecognitionEvents,
  reopenings = 0,
) {
  const segmenter = new VoiceSegmenter();
  const inTurn = createQueue();
  let stream: AsrStreamConnection | null = null;
  let isByUtterance = false;
  let isClosed = false;
  let held: Float32Array[] = [];
  let text = { committed: '', partial: '' };
  let opened = openStream();

  function tell(committed: string, partial = ''): void {
    if (isClosed) return;
    text = { committed, partial };
    onText(committed, partial);
  }

  async function openStream(): Promise<void> {
    const connecting = connectAsrStream({ onText: tell, onDied });
    let timer: ReturnType<typeof setTimeout> | undefined;
    const timeout = new Promise<null>((resolve) => {
      timer = setTimeout(resolve, STREAM_OPEN_TIMEOUT_MS, null);
    });
    const connected = await Promise.race([connecting, timeout]).catch(() => null);
    clearTimeout(timer);
    if (!connected || isClosed) {
      connecting.then((late) => late.close()).catch(() => {});
      goByUtterance();
      return;
    }
    stream = connected;
    tell('');
    for (const chunk of held) stream.push(chunk);
    held = [];
  }

  function onDied(unsent: Float32Array[]): void {
    stream = null;
    held = unsent;
    if (reopenings-- > 0) opened = openStream();
    else goByUtterance();
  }

  function goByUtterance(): void {
    isByUtterance = true;
    tell(text.committed + text.partial);
    for (const chunk of held) recognize(segmenter.push(chunk));
    held = [];
  }

  function recognize(utterance: Float32Array | null): void {
    if (!utterance) return;
    const wav = floatToWav(utterance);
    void inTurn(async () => {
      if (isClosed) return;
      const ask = () => desktopAPI.asr.transcribe(wav);
      try {
        const said = (await ask().catch(ask)).trim();
        if (said) tell(joinRecognizedText(text.committed, said));
        else if (!isClosed) onMissed();
      } catch (error) {
        if (!isClosed) onMissed(error);
      }
    });
  }

  capture.onChunk((samples) => {
    if (isByUtterance) recognize(segmenter.push(samples));
    else if (stream) stream.push(samples);
    else if (capture.heard()) held.push(samples);
  });

  return {
    /** Ends when everything that was said has been dealt with. The capture has halted. */
    async finish(): Promise<void> {
      await opened;
      try {
        const said = await stream?.finish();
        if (said?.trim()) tell(said);
      } catch (error) {
        if (!isClosed) onMissed(error);
      }
      stream = null;
      recognize(segmenter.flush());
      await inTurn(async () => {});
    },
    /** Nothing more is wanted. */
    close(): void {
      isClosed = true;
      stream?.close();
    },
  };
}
