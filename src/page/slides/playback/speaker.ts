/** Makes the sentences of a lecture heard, and says why when it can't. */
import { createSignal } from 'solid-js';
import { estimateSpeechMs } from '../../../shared/sentences.ts';
import { cleanChannelError } from '../../ui/text.ts';
import type { AudioPlayer } from '../../voice/audioPlayer.ts';
import { currentVoice, foreignVoiceWarning } from '../../voice/speakingVoice.ts';
import type { Clock, Run } from './clock.ts';
import { createNarration } from './narration.ts';
import { playbackRate } from './preferences.ts';

/** A sentence that is silent for longer needs a sign. */
const SLOW_SOUND_MS = 800;
/** Longer than the host tries a service that refuses, so that its reason comes first. */
const SOUND_PATIENCE_MS = 15_000;

export function createSpeaker(audio: AudioPlayer, clock: Clock) {
  const narration = createNarration();
  const [voice, setVoice] = createSignal(false);
  const [notice, setNotice] = createSignal('');
  const [loading, setLoading] = createSignal(false);
  const [rate, setRate] = createSignal(playbackRate.value());
  let voiceName = '';
  /** The last sentence was not heard. */
  let isSilent = false;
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

  async function tellSilence(run: Run, error: unknown): Promise<void> {
    const warning = await foreignVoiceWarning(narration.agentId()).catch(() => '');
    if (run.isCurrent()) setNotice(`语音合成失败，已改为静默翻页：${warning || cleanChannelError(error)}`);
  }

  /** Whether a sentence was heard to its end. `read` ends when it has been there for as long as it takes to read. */
  async function hear(run: Run, sentence: string, sound: Promise<string>, read: Promise<void>) {
    const found = awaitSound(run);
    let address: string | null;
    try {
      // Once speech is down, each sentence would else stand still until the service has been asked in vain.
      const patience = isSilent ? read : run.wait(SOUND_PATIENCE_MS);
      address = await Promise.race([sound, patience.then(() => null)]);
    } catch (error) {
      void tellSilence(run, error);
      return false;
    } finally {
      found();
    }
    if (!address) {
      if (!isSilent && run.isCurrent()) setNotice('语音服务没有回应，先静默翻页');
      return false;
    }
    const play = async () => {
      await run.whilePaused();
      if (!run.isCurrent()) return 'blocked';
      const started = awaitSound(run);
      const onStart = () => {
        started();
        setNotice('');
      };
      const recover = () => narration.freshAddressOf(sentence);
      return audio.play(address, { rate: rate(), onStart, recover }).finally(started);
    };

    const outcome = await play();
    if (!run.isCurrent()) return false;
    if (outcome === 'failed') setNotice('这一句没有声音');
    if (outcome !== 'blocked') return outcome === 'played';
    // The browser wants a click first: the one that lets the lecture go on.
    if (!clock.isStill()) clock.setPaused(true);
    await run.whilePaused();
    await unlocked;
    return (await play()) === 'played';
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
    load(sentences: readonly string[]): void {
      narration.load(sentences);
      isSilent = false;
    },
    setSpeakingAgent: narration.setSpeakingAgent,
    stopWarmUp: narration.stopWarmUp,

    /** Within a click: what is heard later needs one. */
    unlock(): void {
      unlocked = audio.unlock();
    },
    /** Speech and its voice may have changed in the settings. Answers whether a sentence would sound different now. */
    async refreshVoice(): Promise<boolean> {
      const [wasReady, before] = [voice(), voiceName];
      const now = await currentVoice(narration.agentId()).catch(() => ({ ready: false, name: before }));
      setVoice(now.ready);
      voiceName = now.name;
      if (voiceName !== before) narration.forget();
      return now.ready !== wasReady || (now.ready && voiceName !== before);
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

    /** Ends when the sentence was heard, or has been there for as long as it takes to read. */
    async say(run: Run, sentence: string, index: number): Promise<void> {
      const read = run.wait(estimateSpeechMs(sentence));
      const isHeard = await hear(run, sentence, narration.follow(index), read);
      if (!run.isCurrent()) return;
      isSilent = !isHeard;
      if (isSilent) await read;
    },
  };
}
