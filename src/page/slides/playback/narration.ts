/** The sound of a lecture: each sentence's audio is made ahead, and that of the next ones is brought into the page. */
import { createSignal } from 'solid-js';
import { speechAddress, speechInMemory } from '../../voice/speechAddress.ts';

/** Sentences whose sound is fetched while the one before them is heard. */
const AUDIO_PREFETCH_AHEAD = 2;
const WARM_WORKERS = 4;
/** So many sentences ahead of the one being heard; speech that nobody comes to listen to costs money all the same. */
const WARM_AHEAD = 40;
/** In a row; then a worker gives up. */
const WARM_FAILURE_LIMIT = 4;

export function createNarration() {
  const [voiceTotal, setVoiceTotal] = createSignal(0);
  const [voiceReadyTo, setVoiceReadyTo] = createSignal(0);
  let agentId: number | null = null;
  /** Addresses by sentence, in the present voice. */
  const sounds = new Map<string, Promise<string>>();
  let sentences: readonly string[] = [];
  /** Sentences that the warm-up has dealt with, whether they got their audio or not. */
  let handled = new Set<number>();
  let warmUp = {};
  let heard = 0;
  /** Wakes the workers that are far enough ahead. */
  let resting: (() => void)[] = [];

  function soundOf(sentence: string): Promise<string> {
    const known = sounds.get(sentence);
    if (known) return known;
    const asked = speechInMemory(sentence, agentId);
    sounds.set(sentence, asked);
    asked.catch(() => {
      if (sounds.get(sentence) === asked) sounds.delete(sentence);
    });
    return asked;
  }

  function drop(sentence: string): void {
    sounds.get(sentence)?.then(URL.revokeObjectURL, () => {});
    sounds.delete(sentence);
  }

  function forget(): void {
    for (const sentence of sounds.keys()) drop(sentence);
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

    /** The lecture has come to a sentence: answers where to hear it. What is made ahead goes on with it. */
    follow(index: number): Promise<string> {
      heard = index;
      for (const wake of resting.splice(0)) wake();
      const near = sentences.slice(index, index + 1 + AUDIO_PREFETCH_AHEAD);
      for (const sentence of sounds.keys()) if (!near.includes(sentence)) drop(sentence);
      const [sound] = near.map(soundOf);
      return sound!;
    },

    /** For a sound that did not play: its file may be gone, and is made anew under the same name. */
    async freshAddressOf(sentence: string): Promise<string> {
      drop(sentence);
      return `${await speechAddress(sentence, agentId)}?again`;
    },

    /** Another lecture. */
    load(next: readonly string[]): void {
      sentences = next;
      forget();
    },

    agentId: () => agentId,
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
          if (!handled.has(index) && !sounds.has(sentence)) {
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
    stopWarmUp,
    /** The voice is another one now. */
    forget,
  };
}
