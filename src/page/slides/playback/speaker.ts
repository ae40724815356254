/** Makes the sentences of a lecture heard, and says why when it can't. */
import { createSignal } from 'solid-js';
import { cleanChannelError } from '../../ui/text.ts';
import type { AudioPlayer } from '../../voice/audioPlayer.ts';
import type { Clock, Run } from './clock.ts';
import { createNarration } from './narration.ts';
import { playbackRate } from './preferences.ts';

/** Sentences whose audio is asked for while the one before them is heard. */
const AUDIO_PREFETCH_AHEAD = 2;
/** A sentence that is silent for longer needs a sign. */
const SLOW_SOUND_MS = 800;

export function createSpeaker(audio: AudioPlayer, clock: Clock) {
  const narration = createNarration();
  const [voice, setVoice] = createSignal(false);
  const [notice, setNotice] = createSignal('');
  const [loading, setLoading] = createSignal(false);
  const [rate, setRate] = createSignal(playbackRate.value());
  let unlocked: Promise<boolean> | undefined;

  void playbackRate.load().then(applyRate);

  function applyRate(next: number): void {
    setRate(next);
    audio.setRate(next);
  }

  /** Shows when a sound is long in coming. To be told when it is there. */
  function awaitSound(run: Run): () => void {
    const slow = setTimeout(() => setLoading(run.isCurrent()), SLOW_SOUND_MS);
    return () => {
      clearTimeout(slow);
      setLoading(false);
    };
  }

  return {
    voice,
    notice,
    setNotice,
    /** The sentence is on screen, but its sound is not there yet. */
    loading,
    rate,
    voiceTotal: narration.voiceTotal,
    voiceReadyTo: narration.voiceReadyTo,
    load: narration.load,
    setSpeakingAgent: narration.setSpeakingAgent,
    stopWarmUp: narration.stopWarmUp,

    /** Within a click: what is heard later needs one. */
    unlock(): void {
      unlocked = audio.unlock();
    },
    /** Whether speech is on and lacks nothing may have changed in the settings. */
    async refreshVoice(): Promise<void> {
      const config = await desktopAPI.tts.getConfig().catch(() => null);
      setVoice(config?.ready ?? false);
    },
    mute: () => setVoice(false),
    setRate(next: number): void {
      playbackRate.save(next);
      applyRate(next);
    },
    prepareFrom(index: number): void {
      if (voice()) narration.warmFrom(index);
      else narration.stopWarmUp();
    },

    /** Whether a sentence was heard to its end. */
    async hear(run: Run, sentences: readonly string[], index: number): Promise<boolean> {
      const sentence = sentences[index]!;
      narration.follow(index);
      const asked = narration.addressOf(sentence);
      for (const next of sentences.slice(index + 1, index + 1 + AUDIO_PREFETCH_AHEAD)) {
        narration.addressOf(next).catch(() => {});
      }
      const found = awaitSound(run);
      let address: string;
      try {
        address = await asked;
      } catch (error) {
        if (run.isCurrent()) setNotice(`语音合成失败，已改为静默翻页：${cleanChannelError(error)}`);
        return false;
      } finally {
        found();
      }
      const play = async () => {
        await run.whilePaused();
        if (!run.isCurrent()) return 'blocked';
        const onStart = awaitSound(run);
        const recover = () => narration.freshAddressOf(sentence);
        return audio.play(address, { rate: rate(), onStart, recover }).finally(onStart);
      };

      const outcome = await play();
      if (!run.isCurrent()) return false;
      if (outcome === 'failed') setNotice('这一句没有声音');
      if (outcome !== 'blocked') return outcome === 'played';
      // The browser wants a click first: the one that lets the lecture go on.
      clock.setPaused(true);
      await run.whilePaused();
      await unlocked;
      return (await play()) === 'played';
    },
  };
}
