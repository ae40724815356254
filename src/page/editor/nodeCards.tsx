/** The flashcards of a map's nodes: their number and mastery on the canvas, and a panel for one node. */
import { type Accessor, createEffect, createSignal, Show } from 'solid-js';
import type { MasteryState, NodeCardStats } from '../../shared/records/flashcard.ts';
import type { CanvasEngine } from '../canvas/engine/CanvasEngine.ts';
import type { MasteryHover } from '../canvas/input/callbacks.ts';
import { MASTERY_TEXTS } from '../ui/cardLabels.ts';
import { createHostData } from '../ui/hostData.ts';
import { onDemand } from '../ui/onDemand.tsx';
import type { Workspace } from '../workspace/workspace.ts';

const NodeCardsPanel = onDemand(
  async () => (await import('../flashcards/NodeCardsPanel.tsx')).NodeCardsPanel,
);

/** Cards in this state say nothing about the learner: their node has no dot. */
const SILENT: MasteryState[] = ['uncarded', 'muted'];

export function createNodeCards(ws: Workspace, engine: Accessor<CanvasEngine | undefined>) {
  const { mm, cv } = ws.scope;
  const { canvasState } = cv;
  const [masteryTip, showMastery] = createSignal<MasteryHover | null>(null);
  /** The node whose cards are shown. */
  const [shownId, setShownId] = createSignal<string | null>(null);
  const shownNode = () => mm.mindmapState.nodes.get(shownId() ?? '');
  const stats = createHostData('flashcard counts', (mindmapId) => desktopAPI.review.nodeStats(mindmapId), {
    of: () => ws.active() && ws.mindmapId,
    on: [desktopAPI.onReviewChanged],
  });

  createEffect(() => {
    const nodes = stats() ?? [];
    const speaking = nodes.filter(({ mastery }) => !SILENT.includes(mastery));
    engine()?.setFlashcardCounts(byNode(nodes, ({ cards }) => cards));
    engine()?.setNodeMastery(byNode(speaking, ({ mastery }) => mastery));
  });
  // An open panel follows the selection.
  createEffect(() => {
    const [selected] = canvasState.selectedNodeIds;
    if (selected) setShownId((shown) => shown && selected);
  });

  return {
    showMastery,
    showCards(nodeId: string): void {
      if (!canvasState.selectedNodeIds.has(nodeId)) {
        cv.clearSelection();
        cv.selectNode(nodeId);
      }
      setShownId(nodeId);
    },
    NodeCards: () => (
      <>
        <Show when={masteryTip()}>{(tip) => <MasteryTip {...tip()} />}</Show>
        <Show when={shownNode()}>
          {(node) => (
            <NodeCardsPanel
              node={node()}
              stats={stats()?.find(({ node_id }) => node_id === node().id)}
              onClose={() => setShownId(null)}
            />
          )}
        </Show>
      </>
    ),
  };
}

function byNode<T>(nodes: readonly NodeCardStats[], value: (node: NodeCardStats) => T): Map<string, T> {
  return new Map(nodes.map((node) => [String(node.node_id), value(node)]));
}

function MasteryTip(props: MasteryHover) {
  return (
    <div class="mastery-tip floating" style={{ left: `${props.x}px`, top: `${props.y}px` }}>
      <Show when={props.title}>
        <strong class="mastery-tip-title">{props.title}</strong>
      </Show>
      练得怎样：{MASTERY_TEXTS[props.level]}
    </div>
  );
}
