/** Plays a script sentence by sentence: its subtitle, its sound, and what the map shows meanwhile. */
import { batch, createEffect, createMemo, createRoot, createSignal, on } from 'solid-js';
import {
  activeCueIndex,
  flattenSegments,
  globalSegmentIndex,
  locateSegment,
  revealedChartCount,
  type SegmentPosition,
} from '../../../shared/playback/position.ts';
import type { PlaybackStep } from '../../../shared/playback/script.ts';
import type { CanvasViewStore } from '../../canvas/stores.ts';
import type { AudioPlayer } from '../../voice/audioPlayer.ts';
import { isDictating } from '../../voice/dictating.ts';
import { createClock, type Run } from './clock.ts';
import { autoPlayWanted } from './preferences.ts';
import { type SceneKey, saveScene, sceneSignature } from './savedPosition.ts';
import { createSpeaker } from './speaker.ts';
import { createStage } from './stage.ts';

const OVERVIEW_PAUSE_MS = 1100;
const STEP_FOCUS_PAUSE_MS = 900;
const SENTENCE_GAP_MS = 320;
const STEP_GAP_MS = 700;

interface StartOptions {
  /** The setting that keeps the position, for a lecture that can be found again. */
  savedUnder?: SceneKey | null;
  /** Where it was left; else it begins with a look at the whole map. */
  from?: SegmentPosition | null;
  paused?: boolean;
}

interface Script {
  readonly steps: readonly PlaybackStep[];
  /** Of all steps, in speaking order. */
  readonly sentences: readonly string[];
}

interface LectureInputs {
  cv: CanvasViewStore;
  audio: AudioPlayer;
  /** Cards can be deleted while a lecture is about them. */
  hasNode: (nodeId: number) => boolean;
}

export function createLecture({ cv, audio, hasNode }: LectureInputs) {
  const clock = createClock();
  const speaker = createSpeaker(audio, clock);
  const stage = createStage(cv);
  const [active, setActive] = createSignal(false);
  const [script, setScript] = createSignal<Script>({ steps: [], sentences: [] });
  const [place, setPlace] = createSignal({ index: 0, step: 0, page: 0, segment: 0 });
  const [subtitle, setSubtitle] = createSignal('');
  const [autoPlay, setAutoPlay] = createSignal(autoPlayWanted.value());
  /** The sentence is over, and the next one is the user's to begin. */
  const [waiting, setWaiting] = createSignal(false);
  let saved: { key: SceneKey; signature: string } | null = null;
  let inBackground = false;
  /** Held only because another map or page is in front. */
  let parked = false;
  let stopWatching = () => {};

  void autoPlayWanted.load().then(setAutoPlay);

  const { voice } = speaker;
  const steps = () => script().steps;
  const sentences = () => script().sentences;
  const current = () => steps()[place().step];
  const currentPage = () => current()?.pages[place().page];
  const nodeIds = () => steps().flatMap(({ nodeId }) => nodeId ?? []);
  /** Whether the card of a step has been deleted. */
  const isGone = (step = -1) => {
    const { nodeId = null } = steps()[step] ?? {};
    return nodeId !== null && !hasNode(nodeId);
  };

  /** Behind another map or page nothing plays, whoever has started it. */
  function hold(paused: boolean): void {
    parked = inBackground && !paused;
    clock.setPaused(paused || parked);
  }

  function followClock(): void {
    if (!audio.hasCurrent()) return;
    if (clock.isStill()) audio.pause();
    else void audio.resume();
  }

  audio.watchOthers((paused) => {
    hold(paused);
    followClock();
  });

  /** Nothing is said into an open microphone, nor about a card that has just been deleted. */
  function watchAround(): void {
    stopWatching();
    stopWatching = createRoot((dispose) => {
      createEffect(
        on(isDictating, (isOpen) => {
          clock.setHeld(isOpen);
          followClock();
        }),
      );
      const goneStep = createMemo(() => (isGone(place().step) ? place().step : null));
      createEffect(on(goneStep, (step) => step !== null && restartSentence()));
      return dispose;
    });
  }

  // Playing

  function start(next: readonly PlaybackStep[], options: StartOptions = {}): void {
    const { savedUnder, from, paused = false } = options;
    saved = savedUnder ? { key: savedUnder, signature: sceneSignature(next) } : null;
    stage.forgetFocus();
    batch(() => {
      setScript({ steps: next, sentences: flattenSegments(next) });
      setSubtitle('');
      speaker.setNotice('');
    });
    speaker.load(sentences());
    watchAround();
    playFrom(from ? globalSegmentIndex(next, from.step, from.page, from.segment) : 0, paused, !from);
  }

  function playFrom(index: number, paused = false, withOverview = false): void {
    const at = locateSegment(steps(), index);
    if (!at) return;
    const run = clock.begin();
    audio.stop();
    batch(() => {
      setPlace({ index, ...at });
      setActive(true);
      setWaiting(false);
      hold(paused);
    });
    speaker.prepareFrom(index);
    void play(run, index, withOverview);
  }

  async function play(run: Run, from: number, withOverview: boolean): Promise<void> {
    if (withOverview && stage.hasCanvas() && nodeIds().length > 0) {
      await run.whilePaused();
      if (run.isCurrent()) stage.showWholeMap();
      await run.wait(OVERVIEW_PAUSE_MS);
    }
    for (let index = from; index < sentences().length && run.isCurrent(); index++) {
      const at = locateSegment(steps(), index)!;
      if (isGone(at.step)) continue;
      const isFirst = index === from;
      const isNewStep = isFirst || at.step !== place().step;
      if (isNewStep && !isFirst) await run.wait(STEP_GAP_MS);
      if (!run.isCurrent()) return;
      setPlace({ index, ...at });
      const isOnItsWay = isNewStep && followStep();
      // A lecture that begins paused is there by the time it goes on.
      if (isOnItsWay && !clock.paused()) await run.wait(STEP_FOCUS_PAUSE_MS);
      if (!run.isCurrent()) return;
      showSentence(isFirst || at.segment === 0);
      if (saved) saveScene(saved.key, { signature: saved.signature, ...at });
      await speak(run, index);
      await run.wait(SENTENCE_GAP_MS);
    }
    if (run.isCurrent()) finish();
  }

  /** While a reply is spoken the camera stays where it is, or goes to what will be presented first. */
  function followStep(): boolean {
    const nodeId = current()!.nodeId ?? (stage.hasFocus() ? undefined : nodeIds()[0]);
    return nodeId !== undefined && stage.goTo(nodeId);
  }

  function showSentence(isNewPage: boolean): void {
    const { nodeId } = current()!;
    if (nodeId === null) return;
    const { slideIndex } = currentPage()!;
    if (isNewPage) stage.turnTo(nodeId, slideIndex);
    stage.reveal(nodeId, slideIndex, revealStep(), revealChart());
  }

  /** Ends when the next sentence may follow. */
  async function speak(run: Run, index: number): Promise<void> {
    const sentence = sentences()[index]!;
    setSubtitle(sentence);
    if (voice()) await speaker.say(run, sentence, index);
    // With speech off the user reads at their own pace, whatever auto-play says.
    if (!run.isCurrent() || (voice() && autoPlay())) return;
    setWaiting(true);
    await run.untilReplaced();
  }

  /** Heard to its end, or left for good: there is nothing to come back to. */
  function finish(): void {
    if (saved) saveScene(saved.key, null);
    saved = null;
    stop();
  }

  function leave(immediate = false): void {
    clock.end();
    audio.stop();
    stopWatching();
    if (!active()) return;
    batch(() => {
      setActive(false);
      clock.setPaused(false);
      setSubtitle('');
    });
    parked = false;
    stage.leave(nodeIds(), immediate);
  }

  function stop(immediate = false): void {
    speaker.stopWarmUp();
    leave(immediate);
  }

  // The user's hand

  function jumpTo(step: number): void {
    speaker.unlock();
    playFrom(globalSegmentIndex(steps(), step, 0, 0));
  }

  function seekTo(index: number): void {
    speaker.unlock();
    playFrom(index);
  }

  function restartSentence(): void {
    if (active()) playFrom(place().index, clock.paused() && !parked);
  }

  /** The user may come back from the settings, where speech is switched on and off and gets another voice. */
  async function followSettings(): Promise<void> {
    if (await speaker.refreshVoice()) restartSentence();
  }

  /** Past the last sentence the lecture ends. */
  function stepSentence(by: -1 | 1): void {
    if (!active()) return;
    let target = place().index + by;
    while (isGone(locateSegment(steps(), target)?.step)) target += by;
    if (target >= sentences().length) finish();
    else if (target >= 0) seekTo(target);
  }

  /** The nearest step in a direction whose card is still there. */
  function stepBeside(by: -1 | 1): number {
    let step = place().step + by;
    while (isGone(step)) step += by;
    return step;
  }

  function revealStep(): number {
    const page = currentPage();
    return page ? activeCueIndex(page, place().segment) : -1;
  }

  function revealChart(): number {
    const page = currentPage();
    return page ? revealedChartCount(page, place().segment) : -1;
  }

  return {
    active,
    paused: clock.paused,
    /** Neither paused nor at the end of a sentence after which the user goes on. */
    isPlaying: () => active() && !clock.paused() && !waiting(),
    /** Paused, or held for a moment. */
    isStill: clock.isStill,
    voice,
    autoPlay,
    steps,
    stepIndex: () => place().step,
    pageIndex: () => place().page,
    rate: speaker.rate,
    notice: speaker.notice,
    loading: speaker.loading,
    voiceTotal: speaker.voiceTotal,
    voiceReadyTo: speaker.voiceReadyTo,
    subtitle,
    voiceCursor: () => place().index,
    segmentTotal: () => (active() ? sentences().length : 0),
    current,
    currentPage,
    /** The step of the slide being spoken, and how far its chart has grown; -1 where there is none. */
    revealStep,
    revealChart,
    /** The card being read, in pixels on the canvas. */
    cardRect() {
      const nodeId = current()?.nodeId;
      return nodeId == null ? null : stage.cardRect(nodeId);
    },

    configure: stage.configure,
    detach(): void {
      stop(true);
      speaker.load([]);
      stage.configure(null);
    },
    hasCanvas: stage.hasCanvas,
    setBottomReserve: stage.setBottomReserve,
    setSpeakingAgent: speaker.setSpeakingAgent,
    unlockVoice: speaker.unlock,
    refreshVoice: speaker.refreshVoice,
    claimStart: clock.claim,
    watchStarts: clock.watch,
    start,
    finish,
    stop: () => stop(),

    toggle(): void {
      speaker.unlock();
      if (!active()) {
        start(steps(), { savedUnder: saved?.key });
        return;
      }
      clock.setHeld(false);
      if (waiting()) {
        stepSentence(1);
        return;
      }
      hold(!clock.paused());
      followClock();
      if (!clock.paused()) speaker.setNotice('');
    },
    refocus(): void {
      const page = currentPage();
      if (page) stage.refocus(current()!.nodeId, page.slideIndex);
    },
    prev(): void {
      if (stepBeside(-1) >= 0) jumpTo(stepBeside(-1));
    },
    next: () => jumpTo(Math.min(stepBeside(1), steps().length - 1)),
    seekTo,
    stepSentence,

    setRate: speaker.setRate,
    /** A sentence that waits for the user is played again when the lecture goes on by itself. */
    toggleAutoPlay(): void {
      speaker.unlock();
      setAutoPlay(!autoPlay());
      autoPlayWanted.save(autoPlay());
      if (autoPlay()) restartSentence();
    },
    /** Switches speech for the whole program, not for this lecture alone. */
    async toggleVoice(): Promise<void> {
      speaker.unlock();
      const enabled = !voice();
      if (!enabled) {
        speaker.mute();
        restartSentence();
      }
      await desktopAPI.tts.setConfig({ enabled }).catch(() => {});
      await speaker.refreshVoice();
      if (voice()) restartSentence();
      else if (enabled) speaker.setNotice('语音还没配好，到「设置 → 语音朗读」里看看缺什么');
    },

    parkForBackground(): void {
      inBackground = true;
      if (!active() || clock.paused()) return;
      hold(false);
      followClock();
    },
    async resumeFromBackground(): Promise<void> {
      inBackground = false;
      // First, or a word would be heard in a voice that is no longer wanted.
      if (active()) await followSettings();
      if (!parked || inBackground) return;
      hold(false);
      followClock();
    },
  };
}
