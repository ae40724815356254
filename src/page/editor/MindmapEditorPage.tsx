import './editor.css';
import { createEffect, createMemo, createSignal, onCleanup, onMount, Show } from 'solid-js';
import { hasItsDeck } from '../../shared/deck.ts';
import type { MindmapNode } from '../../shared/records/mindmap.ts';
import type { CanvasEngine } from '../canvas/engine/CanvasEngine.ts';
import { MindmapCanvas } from '../canvas/MindmapCanvas.tsx';
import { CanvasAnimationOverlay } from '../slides/animation/CanvasAnimationOverlay.tsx';
import { openSourceDocument } from '../slides/sourceDocument.ts';
import { useRecall } from '../talks/recall/recall.ts';
import { closeOnBack } from '../ui/backButton.ts';
import { usePhone } from '../ui/narrowScreen.ts';
import { onDemand } from '../ui/onDemand.tsx';
import { keepPanel } from '../workspace/keptPanel.ts';
import { isRecapRunning } from '../workspace/runningTasks.ts';
import type { Workspace } from '../workspace/workspace.ts';
import { type NodeTaskType, startAiTask, startSourceMapTask } from './aiTasks.ts';
import { createCardAnimations } from './cardAnimations.tsx';
import { EmptyMapHint } from './EmptyMapHint.tsx';
import { FirstCardHint } from './FirstCardHint.tsx';
import { NodeContextMenu } from './NodeContextMenu.tsx';
import { createNodeCards } from './nodeCards.tsx';
import { createPromptDialog } from './PromptDialog.tsx';
import { askAboutSelection } from './passageQuestion.ts';

const DeckEditorDialog = onDemand(
  async () => (await import('../slides/deckEditor/DeckEditorDialog.tsx')).DeckEditorDialog,
);
const LearningChatPanel = onDemand(
  async () => (await import('../classroom/LearningChatPanel.tsx')).LearningChatPanel,
);
const PlaybackDock = onDemand(
  async () => (await import('../slides/playback/dock/PlaybackDock.tsx')).PlaybackDock,
);
const NodeDescriptionOverlay = onDemand(
  async () => (await import('../slides/NodeDescriptionOverlay.tsx')).NodeDescriptionOverlay,
);
const RecallPanel = onDemand(async () => (await import('../talks/recall/RecallPanel.tsx')).RecallPanel);
const CasualChatPanel = onDemand(
  async () => (await import('../talks/casual/CasualChatPanel.tsx')).CasualChatPanel,
);
const RecapDialog = onDemand(async () => (await import('../talks/recap/RecapDialog.tsx')).RecapDialog);

interface MenuPlace {
  nodeId: string;
  x: number;
  y: number;
}

/** The page of one open map: its canvas, and the menu and dialogs with which its nodes are edited. */
export function MindmapEditorPage(props: { ws: Workspace }) {
  const { scope } = props.ws;
  const recall = useRecall(scope);
  keepPanel(props.ws);
  const { mindmapState, hasChildren } = scope.mm;
  const { openPromptDialog, PromptDialogs } = createPromptDialog();
  const [menu, setMenu] = createSignal<MenuPlace | null>(null);
  const [editedId, setEditedId] = createSignal<string | null>(null);
  const [readId, setReadId] = createSignal<string | null>(null);
  const nodeOf = (id: string | null) => (id === null ? undefined : mindmapState.nodes.get(id));
  /** With its slides; they may still be to come. */
  const wholeNodeOf = (id: string | null) => {
    const node = nodeOf(id);
    return node && hasItsDeck(node) ? node : undefined;
  };
  /** Stays when another device deletes the node: what was typed must not go with it. */
  const edited = createMemo<MindmapNode | undefined>((last) =>
    editedId() === null ? undefined : (wholeNodeOf(editedId()) ?? last),
  );
  const onlyCard = () => mindmapState.nodes.size === 1 && [...mindmapState.nodes.keys()][0];
  const edit = async (nodeId: string) => (await scope.decks.need([nodeId])) && setEditedId(nodeId);
  const [recapShown, setRecapShown] = createSignal(false);
  const [engine, setEngine] = createSignal<CanvasEngine>();
  const [leftInset, setLeftInset] = createSignal(0);
  /** The code and the data of the panels come behind the first picture. */
  const [isDrawn, setDrawn] = createSignal(false);
  createEffect(() => mindmapState.mindmap && requestAnimationFrame(() => setTimeout(setDrawn, 0, true)));
  const isPhone = usePhone();
  // On a phone a panel covers all: the middle is what is seen when it folds.
  const coveredLeft = () => (scope.leftPanel() === null || isPhone() ? 0 : leftInset());
  createEffect(() => engine()?.setCoveredSides(coveredLeft(), 0));
  const isLectureSeen = () => scope.playback.active() && !(isPhone() && scope.leftPanel());
  closeOnBack(scope.playback.stop, () => isLectureSeen() && scope.foreground());
  closeOnBack(
    () => scope.openLeftPanel(null),
    () => isPhone() && scope.leftPanel() !== null && scope.foreground(),
  );
  const { showCards, showMastery, NodeCards } = createNodeCards(props.ws, engine);
  const { animate, AnimationNote } = createCardAnimations(scope.cv, engine);

  /** Every open map hears the event; the map's id picks the right one. */
  async function readDescription(event: Event): Promise<void> {
    const { nodeId, mindmapId } =
      (event as CustomEvent<{ nodeId: string | number; mindmapId?: number | null } | null>).detail ?? {};
    if (nodeId === undefined || (mindmapId ?? props.ws.mindmapId) !== props.ws.mindmapId) return;
    if (await scope.decks.need([String(nodeId)])) setReadId(String(nodeId));
  }
  const startTask = (type: NodeTaskType, nodeId: string) =>
    void startAiTask(openPromptDialog, type, nodeOf(nodeId));
  /** A screen with another pixel ratio changes the window, not the size of the canvas. */
  const resize = () => engine()?.resize();

  onMount(() => {
    window.addEventListener('fullscreen-description', readDescription);
    window.addEventListener('resize', resize);
  });
  onCleanup(() => {
    window.removeEventListener('fullscreen-description', readDescription);
    window.removeEventListener('resize', resize);
    recall.attachEngine(null);
  });

  return (
    <div
      class="editor-page"
      classList={{ 'dock-busy': scope.leftPanel() !== null }}
      style={{ '--covered-left': `${coveredLeft()}px` }}
    >
      <MindmapCanvas
        ws={{ ...scope, recall }}
        enableNodePlayback
        onRecap={() => setRecapShown(true)}
        recapBusy={isRecapRunning(props.ws.mindmapId)}
        onEngineReady={(ready) => {
          setEngine(ready);
          recall.attachEngine(ready);
          props.ws.attachEngine(ready);
        }}
        onNodeDoubleClick={edit}
        onNodeContextMenu={(nodeId, x, y) => setMenu({ nodeId, x, y })}
        onNodeContextMenuLeft={() => setMenu(null)}
        onPlaySlides={(nodeId, page) => void scope.playback.playNode(nodeId, page)}
        onFlashcardBadge={showCards}
        onMasteryDotHover={showMastery}
        onToggleAnimation={animate}
        onRecall={recall.start}
        onOpenSource={openSourceDocument}
        onAskAboutSelection={(nodeId, text) => void askAboutSelection(scope, openPromptDialog, nodeId, text)}
      />
      <Show when={engine()}>
        {(ready) => (
          <>
            <CanvasAnimationOverlay ws={scope} engine={ready()} />
            <Show when={!scope.playback.active() && onlyCard()}>
              {(nodeId) => <FirstCardHint engine={ready()} nodeId={nodeId()} />}
            </Show>
          </>
        )}
      </Show>
      <Show when={mindmapState.nodes.size === 0 && scope.undo.hasEmptiedMap()}>
        <EmptyMapHint />
      </Show>
      <AnimationNote />
      <NodeCards />
      <Show when={isLectureSeen()}>
        <PlaybackDock ws={scope} />
      </Show>
      <Show when={edited()}>
        <DeckEditorDialog
          node={edited()!}
          onSave={(texts) => scope.edits.editNode(editedId()!, texts, edited())}
          onClose={() => setEditedId(null)}
        />
      </Show>
      <Show when={wholeNodeOf(readId())}>
        <NodeDescriptionOverlay node={wholeNodeOf(readId())!} onClose={() => setReadId(null)} />
      </Show>
      <Show when={isDrawn()}>
        <RecallPanel ws={scope} tabPlace={2} onInsetChange={setLeftInset} />
        <CasualChatPanel
          ws={props.ws}
          onInsetChange={setLeftInset}
          onReveal={(nodeId) => engine()?.revealAndCenter(nodeId)}
        />
        <LearningChatPanel
          ws={props.ws}
          onGenerateMap={(text, title) => void startSourceMapTask(props.ws, text, title)}
          onInsetChange={setLeftInset}
        />
      </Show>
      <Show when={recapShown()}>
        <RecapDialog ws={props.ws} onClose={() => setRecapShown(false)} />
      </Show>
      <PromptDialogs />
      <Show when={menu()} keyed>
        {({ nodeId, x, y }) => (
          <NodeContextMenu
            x={x}
            y={y}
            hasChildren={hasChildren(nodeId)}
            isCollapsed={nodeOf(nodeId)?.collapsed === 1}
            hasSlides={nodeOf(nodeId)?.description !== ''}
            onEdit={() => void edit(nodeId)}
            onAddChild={() => void scope.edits.addChild(nodeId)}
            onDelete={() => void scope.edits.deleteSubtree(nodeId)}
            onToggleCollapse={() => void scope.edits.toggleCollapsed(nodeId)}
            onPlay={() => void scope.playback.playNode(nodeId, null)}
            onRecall={() => void recall.start(nodeId)}
            onAIExpand={() => startTask('expand', nodeId)}
            onAIEnrich={() => startTask('enrich', nodeId)}
            onAICorrect={() => startTask('correct', nodeId)}
            onShowCards={() => showCards(nodeId)}
            onClose={() => setMenu(null)}
          />
        )}
      </Show>
    </div>
  );
}
