/**
 * Narrated lectures of one open map: a card, a teaching turn, a whole lesson, or one that was left before.
 * A start that has to wait for the host gives way to whatever is started or ended meanwhile, and answers false then.
 */
import { createSignal } from 'solid-js';
import {
  nodePlaybackScript,
  type PlaybackRequest,
  type PlaybackScript,
  type PlaybackSource,
  type PlaybillEntry,
  type PlayedChange,
  playedNodes,
  sessionPlaybackScript,
  turnPlaybackScript,
} from '../../../shared/playback/script.ts';
import type { NodeMap } from '../../../shared/tree.ts';
import type { CanvasViewStore, MindmapStore } from '../../canvas/stores.ts';
import type { AudioPlayer } from '../../voice/audioPlayer.ts';
import { createLecture } from './lecture.ts';
import { playbackSceneKey, readScene, resolveScenePosition, type SceneKey } from './savedPosition.ts';

/** So long a teaching turn waits for the next one, and for its new nodes. */
const PLAYBACK_REQUEST_DEBOUNCE_MS = 900;
/** A shorter answer that shows nothing is no lecture. */
const MIN_REQUEST_CHARS = 40;

interface PlaybackControllerInputs {
  mm: MindmapStore;
  cv: CanvasViewStore;
  audio: AudioPlayer;
  /** Brings the decks that are still to come; false when they can't be had, which the user has been told. */
  decks: { need(nodeIds: Iterable<string>): Promise<boolean> };
}

/** A teaching turn as its message holds it. */
type TurnArguments = [
  changes: readonly PlayedChange[],
  text: string,
  source?: PlaybackSource,
  playbackText?: string | null,
  playbill?: readonly PlaybillEntry[] | null,
];

export function createPlaybackController({ mm, cv, audio, decks }: PlaybackControllerInputs) {
  const {
    start: startLecture,
    claimStart,
    watchStarts,
    refreshVoice,
    hasCanvas,
    ...lecture
  } = createLecture({
    cv,
    audio,
    hasNode: (nodeId) => mm.mindmapState.nodes.has(String(nodeId)),
  });
  const [isUnasked, setUnasked] = createSignal(false);
  let pending: { request: PlaybackRequest; timer: ReturnType<typeof setTimeout> } | null = null;

  function dropPending(): void {
    clearTimeout(pending?.timer);
    pending = null;
  }

  /** The setting that keeps the place in this map's lecture. */
  function sceneKey(): SceneKey | null {
    const { mindmap } = mm.mindmapState;
    return mindmap && playbackSceneKey(mindmap.id);
  }

  /** `played` are the nodes whose slides the script needs. */
  async function start(
    played: readonly string[],
    build: (nodes: NodeMap) => PlaybackScript,
    savedUnder: SceneKey | null = null,
    comesByItself = false,
  ): Promise<boolean> {
    lecture.unlockVoice();
    dropPending();
    const isStillWanted = claimStart();
    const [hasDecks] = await Promise.all([decks.need(played), refreshVoice()]);
    const { steps } = hasDecks ? build(mm.mindmapState.nodes) : { steps: [] };
    if (!isStillWanted() || steps.length === 0) return false;
    setUnasked(comesByItself);
    startLecture(steps, { savedUnder });
    return true;
  }

  function playTurn(request: PlaybackRequest): Promise<boolean> {
    return start(playedNodes(request), (nodes) => turnPlaybackScript(request, nodes), sceneKey());
  }

  function startPending(): void {
    if (!pending) return;
    const { request } = pending;
    // Words that are neither spoken nor shown on the map stand in the conversation already.
    const build = (nodes: NodeMap) => {
      const script = turnPlaybackScript(request, nodes);
      return lecture.voice() || script.steps.some(({ nodeId }) => nodeId !== null) ? script : { steps: [] };
    };
    void start(playedNodes(request), build, sceneKey(), true);
  }

  return {
    ...lecture,
    /** Whether the lecture has followed a teaching turn, without a press. */
    isUnasked,

    /** A teaching turn has come whose lecture should follow by itself. */
    request(...turn: TurnArguments): void {
      lecture.unlockVoice();
      const request = requestOf(...turn);
      const { text, changes, script } = request;
      if (!script?.length && changes.length === 0 && text.trim().length < MIN_REQUEST_CHARS) return;
      dropPending();
      pending = { request, timer: setTimeout(startPending, PLAYBACK_REQUEST_DEBOUNCE_MS) };
    },
    /** The nodes that a turn has made are there. */
    onNodesReloaded: startPending,

    /** False when there is nothing to play. */
    replay: (...turn: TurnArguments) => playTurn(requestOf(...turn)),
    replayLesson: (requests: readonly PlaybackRequest[]) =>
      start(requests.flatMap(playedNodes), (nodes) => sessionPlaybackScript(requests, nodes), sceneKey()),
    /** A card, or one slide of it. */
    playNode: (nodeId: string, slideIndex: number | null) =>
      start([nodeId], (nodes) => {
        const node = nodes.get(nodeId);
        return node ? nodePlaybackScript(node, slideIndex) : { steps: [] };
      }),

    /**
     * Shows the map's last lecture again, paused at the sentence where it was left: as the whole lesson, or else as the
     * latest turn that it fits. A lecture that has been started since comes first.
     */
    async restoreScene(
      candidates: readonly PlaybackRequest[],
      lesson: readonly PlaybackRequest[] = [],
    ): Promise<boolean> {
      const key = sceneKey();
      if (!key || candidates.length === 0 || !hasCanvas() || lecture.active() || pending) return false;
      const isUndisturbed = watchStarts();
      const [scene] = await Promise.all([readScene(key), refreshVoice()]);
      const played = [...lesson, ...candidates].flatMap(playedNodes);
      if (!scene || !(await decks.need(played)) || !isUndisturbed() || pending) return false;

      const { nodes } = mm.mindmapState;
      const turns = candidates.toReversed().map((turn) => () => turnPlaybackScript(turn, nodes));
      for (const build of [() => sessionPlaybackScript(lesson, nodes), ...turns]) {
        const { steps } = build();
        const from = resolveScenePosition(steps, scene);
        if (!from) continue;
        startLecture(steps, { savedUnder: key, from, paused: true });
        return true;
      }
      return false;
    },

    stop(): void {
      dropPending();
      lecture.stop();
    },
    detach(): void {
      dropPending();
      lecture.detach();
    },
  };
}

export type PlaybackController = ReturnType<typeof createPlaybackController>;

/** What the views of a lecture need of its map. */
export interface LectureScope {
  mm: MindmapStore;
  playback: PlaybackController;
  foreground(): boolean;
}

function requestOf(
  ...[changes, text, source = 'slides', playbackText, playbill]: TurnArguments
): PlaybackRequest {
  return { text: playbackText?.trim() ? playbackText : text, changes, source, script: playbill ?? null };
}
