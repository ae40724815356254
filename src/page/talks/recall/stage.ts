/**
 * What the map shows of a node while it is recalled: its text masked, and nothing below it, but for what was said already.
 * Only this page's view changes, and it is put back in the end.
 */
import { batch, createEffect, on } from 'solid-js';
import { RECALLED_AT, type RecallPoint, type RecallSettlement } from '../../../shared/records/recall.ts';
import { childrenInMapOrder, pathFromRoot, recallHiddenDescendants } from '../../../shared/tree.ts';
import type { CanvasEngine } from '../../canvas/engine/CanvasEngine.ts';
import type { WorkspaceScope } from '../../workspace/scope.ts';
import { playSound } from './sounds.ts';

export type RecallCanvas = Pick<
  CanvasEngine,
  | 'relayout'
  | 'startLayoutAnimation'
  | 'bringIntoView'
  | 'flashNode'
  | 'celebrateAtViewport'
  | 'clearCelebration'
>;

interface Shown {
  id: string;
  /** What may be seen of it; null for all. */
  lit: readonly RecallPoint[] | null;
}

const childKeys = (points: readonly RecallPoint[]) =>
  points.filter(({ kind }) => kind === 'child').map(({ id }) => id.slice(1));
const sentencesOf = (points: readonly RecallPoint[]) =>
  points.filter(({ kind }) => kind === 'sentence').map(({ text }) => text);

export function createRecallStage({ mm, cv }: Pick<WorkspaceScope, 'mm' | 'cv'>) {
  const { mindmapState } = mm;
  let canvas: RecallCanvas | null = null;
  let shown: Shown | null = null;
  /** What was folded on the way to it. */
  let folded: readonly string[] = [];

  function fold(keys: readonly string[], collapsed: 0 | 1): void {
    if (keys.length > 0) mm.updateNodes(new Map(keys.map((key) => [key, { collapsed }])));
  }

  function putBack(): void {
    cv.clearRecall();
    // Whoever has gone on to another card since stays there.
    if (cv.canvasState.selectedNodeIds.size === 0) fold(folded, 1);
    folded = [];
    shown = null;
  }

  const foldedWay = (id: string) =>
    pathFromRoot(mindmapState.nodes, id).filter((key) => mindmapState.nodes.get(key)?.collapsed === 1);
  const hiddenBelow = (id: string, lit: readonly RecallPoint[]) =>
    recallHiddenDescendants(mindmapState.nodes, id, childKeys(lit));

  /** Opens the way to a node, and hides what it says and what hangs below it, but for the points that are lit. */
  function show(id: string, lit: Shown['lit']): void {
    batch(() => {
      const way = foldedWay(id);
      folded = [...folded, ...way];
      shown = { id, lit };
      fold(way, 0);
      cv.setRecallView(lit && hiddenBelow(id, lit), id, sentencesOf(lit ?? []));
    });
  }

  const centre = (nodeId: string) => canvas?.relayout(nodeId, 'center-in-viewport');

  // Another device may add to what is hidden, or move the node below a folded one.
  createEffect(
    on([() => mindmapState.mindmap, () => mindmapState.nodes], ([mindmap], before) => {
      if (!shown?.lit) return;
      const { id, lit } = shown;
      const isHidden = (key: string) => cv.canvasState.recallHidden!.has(key);
      if (foldedWay(id).length > 0 || ![...hiddenBelow(id, lit)].every(isHidden)) show(id, lit);
      // A map that was read again has its root in the middle.
      if (mindmap !== before?.[0]) centre(id);
    }),
  );

  return {
    attach(next: RecallCanvas | null): void {
      canvas = next;
    },

    /** Brings a node to the middle, covered unless it is recalled already. */
    enter(nodeId: string, isCovered = true): void {
      batch(() => {
        putBack();
        cv.clearSelection();
        show(nodeId, isCovered ? [] : null);
      });
      canvas?.startLayoutAnimation(null);
      centre(nodeId);
    },
    centre,

    light(nodeId: string, points: readonly RecallPoint[]): void {
      show(nodeId, points);
      canvas?.relayout(nodeId);
    },

    /** The recall is over: the map is as it was before, and the node is in sight with all that hangs below it. */
    reveal(nodeId: string): void {
      show(nodeId, null);
      canvas?.relayout(nodeId);
      canvas?.bringIntoView(childrenInMapOrder(mindmapState.nodes, nodeId).map(({ id }) => String(id)));
    },

    flash(nodeId: string, points: readonly RecallPoint[]): void {
      const children = childKeys(points);
      canvas?.bringIntoView(children);
      for (const key of children) canvas?.flashNode(key);
      if (children.length < points.length) canvas?.flashNode(nodeId);
    },

    /** The host has stored the scores already. */
    score(settled: readonly RecallSettlement[], isEnd: boolean): void {
      mm.updateNodes(
        new Map(settled.map(({ node_id, score }) => [String(node_id), { recall_score: score }])),
      );
      if (!settled.some(({ score }) => score >= RECALLED_AT)) return;
      canvas?.celebrateAtViewport(isEnd ? 'finish' : 'hit');
      playSound(isEnd ? 'cheer' : 'applause');
    },

    leave(): void {
      if (shown === null) return;
      const left = shown.id;
      batch(putBack);
      canvas?.clearCelebration();
      canvas?.relayout(left);
    },
  };
}
