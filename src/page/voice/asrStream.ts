/** Speech on its way to a recognition that answers while the user still speaks. */
import { createQueue } from '../../shared/queue.ts';
import { ASR_SAMPLE_RATE, countSamples, floatToPcm16, joinSamples } from './samples.ts';

const BATCH_SAMPLES = 0.24 * ASR_SAMPLE_RATE;

interface AsrStreamEvents {
  /** All that was understood so far: what stays, and what may still change. */
  onText: (committed: string, partial: string) => void;
  /** The stream broke; what it had not been sent yet comes back. */
  onDied: (unsent: Float32Array[]) => void;
}

export type AsrStreamConnection = Awaited<ReturnType<typeof connectAsrStream>>;

/** Fails when the speech service has no streams, or can't be reached. */
export async function connectAsrStream({ onText, onDied }: AsrStreamEvents) {
  const id = await desktopAPI.asr.streamOpen();
  /** In a browser each call may travel by itself, and a later one could arrive first. */
  const inTurn = createQueue();
  let waiting: Float32Array[] = [];

  const subscriptions = [
    desktopAPI.asr.onStreamResult((result) => {
      if (result.id === id) onText(result.committed, result.partial);
    }),
    desktopAPI.asr.onStreamDied((death) => {
      if (death.id !== id) return;
      onDied(leave());
    }),
  ];
  /** Gives back what has not been sent. */
  const leave = () => {
    for (const end of subscriptions) end();
    const unsent = waiting;
    waiting = [];
    return unsent;
  };

  const send = (atLeast: number) =>
    inTurn(async () => {
      if (countSamples(waiting) < atLeast) return;
      const samples = joinSamples(waiting);
      waiting = [];
      // A host that is out of reach for a moment gets it with what is said next.
      await desktopAPI.asr.streamPush(id, floatToPcm16(samples)).catch(() => waiting.unshift(samples));
    });

  return {
    push(samples: Float32Array): void {
      waiting.push(samples);
      void send(BATCH_SAMPLES);
    },
    /** Answers the whole text. */
    finish(): Promise<string> {
      void send(1);
      return inTurn(() => desktopAPI.asr.streamFinish(id)).finally(leave);
    },
    close(): void {
      leave();
      desktopAPI.asr.streamClose(id).catch(() => {});
    },
  };
}
