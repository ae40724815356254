/** Everything the page keeps of one map while it is open. */
import { batch, createSignal } from 'solid-js';
import { createQueue } from '../../shared/queue.ts';
import type { MapChange } from '../../shared/records/mapChange.ts';
import type { Mindmap } from '../../shared/records/mindmap.ts';
import { createCardUiState } from '../canvas/card/state.ts';
import { createCanvasViewStore, createMindmapStore } from '../canvas/stores.ts';
import { createPlaybackController } from '../slides/playback/controller.ts';
import { createAudioPlayer } from '../voice/audioPlayer.ts';
import { markCards, showAnswer } from './answers.ts';
import { createDecks } from './decks.ts';
import { createMapEdits } from './edits.ts';
import { createMapCopy } from './mapCopy.ts';
import { createModelSteps } from './modelSteps.ts';
import type { MapCanvas, OpenMap } from './openMap.ts';
import { createUndoManager } from './undo.ts';

/** Class, casual chat and recall share the place at the left edge of a map: one of them is open, or none. */
export type LeftPanel = 'lesson' | 'talk' | 'recall' | 'questions';

export function createWorkspaceScope() {
  const mm = createMindmapStore();
  const cv = createCanvasViewStore();
  const [foreground, showForeground] = createSignal(false);
  const [leftPanel, openLeftPanel] = createSignal<LeftPanel | null>(null);
  const decks = createDecks(mm, foreground);
  const inTurn = createQueue();
  let canvas: MapCanvas | null = null;
  const relayout: MapCanvas['relayout'] = (anchor = [...cv.canvasState.selectedNodeIds][0], mode) =>
    canvas?.relayout(anchor, mode);

  const { show, reload, ...copy } = createMapCopy(
    { mm, cv, inTurn, relayout, decks },
    {
      onRead({ mindmap, nodes, edges }, { preserveUndo, keepViewport }) {
        if (!preserveUndo) {
          undo.clearUndoHistory();
          modelSteps.forget();
        }
        batch(() => {
          mm.setMindmap(mindmap);
          canvas?.showMap(nodes, edges, keepViewport);
        });
        playback.onNodesReloaded();
        void modelSteps.catchUp();
        bringRest();
      },
      onChanged: () => playback.onNodesReloaded(),
    },
  );
  const goTo = (key: string) => canvas?.focusNode(key, 'center-in-viewport');
  const map: OpenMap = { mm, cv, decks, inTurn, relayout, goTo, show, reload };
  const undo = createUndoManager(map);
  const modelSteps = createModelSteps(map, undo);
  const edits = createMapEdits(map, undo);
  const audio = createAudioPlayer();
  const playback = createPlaybackController({ mm, cv, decks, audio });
  playback.parkForBackground();

  /** Whoever looks at a map will soon open cards or search in them. */
  function bringRest(): void {
    if (!foreground()) return;
    decks.bringAll().catch((error) => console.error('Failed to read the decks:', error));
  }

  return {
    ...copy,
    /** Reads the map, unless the page is up to date when this is its turn. */
    async catchUp(mindmap?: Mindmap): Promise<void> {
      await copy.catchUp(mindmap);
      bringRest();
    },
    mm,
    cv,
    decks,
    undo,
    modelSteps,
    edits,
    playback,
    render: createCardUiState(),
    foreground,
    /** Lectures are heard only from the map in front. */
    setForeground(shown: boolean): void {
      showForeground(shown);
      bringRest();
      if (shown) void playback.resumeFromBackground();
      else playback.parkForBackground();
    },
    leftPanel,
    openLeftPanel,
    inTurn,
    relayout,
    /**
     * Shows what AI has written on the map, and takes the user to the first new card, unless a lecture or a recall is going
     * on. A map that was not read yet will have the cards; until then only their marks are kept.
     */
    showAnswer: (change: MapChange, goThere = false) =>
      inTurn(async () => {
        if (!mm.mindmapState.mindmap) return markCards(map, change);
        modelSteps.know(change.version);
        const isBusy = playback.active() || cv.canvasState.recallHidden !== null;
        showAnswer(map, undo, change, goThere && !isBusy);
      }),
    /** The canvas that draws the map from now on, or null when it goes. */
    attachCanvas(next: MapCanvas | null): void {
      canvas = next;
      if (next) playback.configure(next);
      else {
        playback.detach();
        audio.dispose();
      }
    },
  };
}

export type WorkspaceScope = ReturnType<typeof createWorkspaceScope>;
