/** Reading a reply aloud, sentence by sentence, so that it begins early and can be broken into. */
import { latest } from '../../ui/latest.ts';
import type { AudioPlayer } from '../audioPlayer.ts';
import { speechAddress } from '../speechAddress.ts';
import { splitSpeechSentences, stripMarkdownForSpeech } from '../speechText.ts';

const RETRY_PAUSE_MS = 400;

/** Something that is heard. Stopped before its end, it goes on the next time with the sentence that was cut off. */
export interface Speech {
  /** Ends when all has been heard, or when it is stopped. */
  play: () => Promise<void>;
  stop: () => void;
}

interface Voice {
  agentId: number | null;
  player: AudioPlayer;
  onTrouble: (message: string) => void;
}

export function readAloud(text: string, { agentId, player, onTrouble }: Voice): Speech {
  const sentences = splitSpeechSentences(stripMarkdownForSpeech(text));
  const addresses: Promise<string | null>[] = [];
  let next = 0;
  const attempt = latest();

  /** Two at a time, while what comes before them is heard. */
  function fetchFrom(index: number): void {
    for (const at of [index, index + 1]) {
      const sentence = sentences[at];
      if (sentence) addresses[at] ??= findAddress(sentence, agentId);
    }
  }
  fetchFrom(0);

  return {
    async play() {
      const isWanted = attempt.begin();
      for (; next < sentences.length; next++) {
        fetchFrom(next);
        const address = await addresses[next]!;
        if (!isWanted()) return;
        fetchFrom(next + 1);
        if (!address) {
          onTrouble('有几句没念出来：到 Agent 管理换一枚音色，点试听听一下。');
          continue;
        }
        const outcome = await player.play(address);
        if (!isWanted()) return;
        if (outcome !== 'played') onTrouble('这一句没起声：先在这块屏幕上点一下，再挂断重打一次。');
      }
    },
    stop() {
      attempt.end();
      player.stop();
    },
  };
}

async function findAddress(sentence: string, agentId: number | null): Promise<string | null> {
  const ask = () => speechAddress(sentence, agentId);
  return ask()
    .catch(async () => {
      await new Promise((resolve) => setTimeout(resolve, RETRY_PAUSE_MS));
      return ask();
    })
    .catch(() => null);
}
