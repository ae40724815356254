/** The sound of a lecture: where each sentence's audio is found, and having it made before its turn comes. */
import { createSignal } from 'solid-js';
import { speechAddress } from '../../voice/speechAddress.ts';

const WARM_WORKERS = 4;
/** So many sentences ahead of the one being heard; speech that nobody comes to listen to costs money all the same. */
const WARM_AHEAD = 40;
/** In a row; then a worker gives up. */
const WARM_FAILURE_LIMIT = 4;

export function createNarration() {
  const [voiceTotal, setVoiceTotal] = createSignal(0);
  const [voiceReadyTo, setVoiceReadyTo] = createSignal(0);
  let agentId: number | null = null;
  /** By sentence, in the voice of the present agent. */
  let addresses = new Map<string, Promise<string>>();
  let sentences: readonly string[] = [];
  /** Sentences that the warm-up has dealt with, whether they got their audio or not. */
  let handled = new Set<number>();
  let warmUp = {};
  let heard = 0;
  /** Wakes the workers that are far enough ahead. */
  let resting: (() => void)[] = [];

  function addressOf(sentence: string): Promise<string> {
    const known = addresses.get(sentence);
    if (known) return known;
    const asked = speechAddress(sentence, agentId);
    addresses.set(sentence, asked);
    asked.catch(() => {
      if (addresses.get(sentence) === asked) addresses.delete(sentence);
    });
    return asked;
  }

  function forget(): void {
    addresses = new Map();
    handled = new Set();
  }

  function markHandled(index: number): void {
    handled.add(index);
    let ready = voiceReadyTo();
    while (handled.has(ready)) ready++;
    setVoiceReadyTo(ready);
  }

  function stopWarmUp(): void {
    warmUp = {};
    resting = [];
    setVoiceTotal(0);
    setVoiceReadyTo(0);
  }

  return {
    /** The number of sentences while their audio is being made ahead, else 0. */
    voiceTotal,
    /** From where the warm-up began, every sentence before this one has been dealt with. */
    voiceReadyTo,
    addressOf,

    /** For a sound that did not play: its file may be gone, and is made anew under the same name. */
    async freshAddressOf(sentence: string): Promise<string> {
      addresses.delete(sentence);
      return `${await addressOf(sentence)}?again`;
    },

    /** Another lecture. The voice may have been changed in the settings since the last one. */
    load(next: readonly string[]): void {
      sentences = next;
      forget();
    },

    setSpeakingAgent(id: number | null): void {
      if (id === agentId) return;
      agentId = id;
      forget();
    },

    /** Has the audio made from a sentence on, as far ahead as is needed. */
    warmFrom(start: number): void {
      stopWarmUp();
      heard = start;
      const own = warmUp;
      let next = start;
      let ready = start;
      while (handled.has(ready)) ready++;
      setVoiceReadyTo(ready);
      setVoiceTotal(sentences.length);

      const work = async () => {
        let failures = 0;
        while (warmUp === own && next < sentences.length) {
          if (next > heard + WARM_AHEAD) {
            await new Promise<void>((wake) => resting.push(wake));
            continue;
          }
          const index = next++;
          const sentence = sentences[index]!;
          if (!handled.has(index) && !addresses.has(sentence)) {
            const warmed = await desktopAPI.tts.warm(sentence, agentId).catch(() => false);
            if (warmUp !== own) return;
            failures = warmed ? 0 : failures + 1;
          }
          markHandled(index);
          if (failures === WARM_FAILURE_LIMIT) {
            setVoiceTotal(0);
            return;
          }
        }
      };
      for (let i = 0; i < WARM_WORKERS; i++) void work();
    },
    /** The lecture has come to a sentence, and the warm-up goes on with it. */
    follow(index: number): void {
      heard = index;
      for (const wake of resting.splice(0)) wake();
    },
    stopWarmUp,
  };
}
