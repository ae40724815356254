import { createEffect, createSignal, on, onCleanup, onMount, Show } from 'solid-js';
import { closeOnBack } from '../ui/backButton.ts';
import { uiStore } from '../ui/pageSettings.ts';
import './canvas.css';
import type { CardActionHit } from './card/state.ts';
import { CanvasEngine } from './engine/CanvasEngine.ts';
import { CanvasInteraction } from './input/CanvasInteraction.ts';
import type { CanvasInteractionCallbacks } from './input/callbacks.ts';
import { MapStatus } from './MapStatus.tsx';
import { QuickActions } from './QuickActions.tsx';
import { createSearch, SearchBar } from './SearchBar.tsx';
import type { CanvasScope } from './scope.ts';
import { normalizeThemeName } from './theme.ts';

interface MindmapCanvasProps extends CanvasInteractionCallbacks {
  ws: CanvasScope;
  onEngineReady?: (engine: CanvasEngine, container: HTMLElement) => void;
  /** Open cards have buttons: for their narration, and for whatever else this screen can answer. */
  enableNodePlayback?: boolean;
  onRecap?: () => void;
  recapBusy?: boolean;
}

/** A screen reader hands all keys to what has this role. */
const KEYS_OF_ITS_OWN = 'application';

/** A mind map on screen: the canvas with its engine and its input, the quick actions and the search bar. */
export function MindmapCanvas(props: MindmapCanvasProps) {
  let container!: HTMLDivElement;
  let canvas!: HTMLCanvasElement;
  const { mm, cv, decks, playback } = props.ws;
  const { mindmapState } = mm;
  const { canvasState } = cv;
  const [searching, setSearching] = createSignal(false);
  const search = createSearch(() => mindmapState.nodes);
  let engine!: CanvasEngine;

  onMount(() => {
    engine = new CanvasEngine(canvas, props.ws);
    engine.setCanvasTheme(normalizeThemeName(uiStore.theme));
    engine.setNodePlaybackControls(props.enableNodePlayback ? cardActions(props) : []);
    engine.setAskOnSelectControls(props.onAskAboutSelection !== undefined);
    engine.start();
    props.onEngineReady?.(engine, container);

    const interaction = new CanvasInteraction(canvas, engine, props);
    const observer = new ResizeObserver(() => engine.resize());
    observer.observe(canvas);
    onCleanup(() => {
      observer.disconnect();
      interaction.cleanup();
      engine.stop();
    });
  });

  const whenChanged = (read: () => unknown, act: () => void) => createEffect(on(read, act, { defer: true }));
  whenChanged(
    () => [
      mindmapState.nodes,
      mindmapState.edges,
      canvasState.selectedNodeIds,
      canvasState.highlightedNodeIds,
      canvasState.recallHidden,
      canvasState.recallLit,
    ],
    () => engine.markDirty(),
  );
  closeOnBack(
    () => setSearching(false),
    () => searching() && props.ws.foreground(),
  );
  // A search looks at every deck; without the host it goes on with those that are here.
  whenChanged(searching, () => searching() && decks?.bringAll().catch(() => {}));
  // The one place that follows the selection, whoever has changed it.
  whenChanged(
    () => canvasState.selectedNodeIds,
    () => engine.followSelection(),
  );
  whenChanged(
    () => canvasState.autoCollapseMode,
    () => engine.followAutoCollapseMode(),
  );
  whenChanged(
    () => uiStore.theme,
    () => engine.setCanvasTheme(normalizeThemeName(uiStore.theme)),
  );

  return (
    <div ref={container} class="canvas-container">
      <canvas
        ref={canvas}
        tabIndex={0}
        role={KEYS_OF_ITS_OWN}
        aria-label={`思维导图《${mindmapState.mindmap?.title ?? ''}》`}
        aria-keyshortcuts={props.onNodeContextMenu && 'ContextMenu Shift+F10'}
      />
      <MapStatus {...props.ws} />
      <Show when={searching()}>
        <SearchBar
          search={search}
          onFound={(id) => mindmapState.nodes.has(id) && engine.focusNode(id, 'center-in-viewport')}
          onClose={() => setSearching(false)}
        />
      </Show>
      <Show when={!playback?.active() && canvasState.recallHidden === null}>
        <QuickActions
          history={props.ws.undo}
          autoCollapse={canvasState.autoCollapseMode}
          recapBusy={props.recapBusy ?? false}
          onFoldAll={() => engine.foldAll(1)}
          onUnfoldAll={() => engine.foldAll(0)}
          onToggleAutoCollapse={() => cv.setAutoCollapseMode(!canvasState.autoCollapseMode)}
          onToggleSearch={() => setSearching(!searching())}
          onLocateRoot={() => engine.locateRoot()}
          onRecap={props.onRecap}
        />
      </Show>
    </div>
  );
}

function cardActions(callbacks: CanvasInteractionCallbacks): CardActionHit[] {
  const actions: CardActionHit[] = ['narration'];
  if (callbacks.onPlaySlides) actions.push('play-deck', 'play-page');
  if (callbacks.onToggleAnimation) actions.push('animation');
  if (callbacks.onRecall) actions.push('recall');
  return actions;
}
