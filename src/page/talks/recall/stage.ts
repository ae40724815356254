/**
 * What the map shows of a node while it is recalled: its text masked, and nothing below it, but for what was said already.
 * Only this page's view changes, and it is put back in the end.
 */
import { batch } from 'solid-js';
import type { RecallPoint, RecallSettlement } from '../../../shared/records/recall.ts';
import { pathFromRoot, recallHiddenDescendants } from '../../../shared/tree.ts';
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

/** From this score on a point counts as remembered. */
export const GOOD_SCORE = 6;

const childKeys = (points: readonly RecallPoint[]) =>
  points.filter(({ kind }) => kind === 'child').map(({ id }) => id.slice(1));
const sentencesOf = (points: readonly RecallPoint[]) =>
  points.filter(({ kind }) => kind === 'sentence').map(({ text }) => text);

export function createRecallStage({ mm, cv }: Pick<WorkspaceScope, 'mm' | 'cv'>) {
  let canvas: RecallCanvas | null = null;
  let shownId: string | null = null;
  /** How the way to it was folded. */
  let folding: ReadonlyMap<string, number> = new Map();

  function fold(wanted: ReadonlyMap<string, number>): void {
    mm.updateNodes(new Map([...wanted].map(([key, collapsed]) => [key, { collapsed }])));
  }

  function putBack(): void {
    cv.clearRecall();
    fold(folding);
    folding = new Map();
    shownId = null;
  }

  /** Shows the points that are lit and hides all others. */
  function show(nodeId: string, points: readonly RecallPoint[], lit: readonly string[]): void {
    const known = points.filter(({ id }) => lit.includes(id));
    const hidden = recallHiddenDescendants(mm.mindmapState.nodes, nodeId, childKeys(known));
    cv.setRecallView(hidden, nodeId, sentencesOf(known));
  }

  const centre = (nodeId: string) => canvas?.relayout(nodeId, 'center-in-viewport');

  return {
    attach(next: RecallCanvas | null): void {
      canvas = next;
    },

    /** Brings a node to the middle, covered unless it is recalled already. */
    enter(nodeId: string, isCovered = true): void {
      batch(() => {
        putBack();
        const { nodes } = mm.mindmapState;
        const way = pathFromRoot(nodes, nodeId).filter((key) => nodes.get(key)?.collapsed === 1);
        folding = new Map(way.map((key) => [key, 1]));
        shownId = nodeId;
        fold(new Map(way.map((key) => [key, 0])));
        cv.clearSelection();
        if (isCovered) show(nodeId, [], []);
      });
      canvas?.startLayoutAnimation(null);
      centre(nodeId);
    },
    centre,

    light(nodeId: string, points: readonly RecallPoint[], lit: readonly string[]): void {
      show(nodeId, points, lit);
      canvas?.relayout(nodeId);
    },

    reveal(nodeId: string, points: readonly RecallPoint[]): void {
      cv.setRecallView(new Set(), nodeId, sentencesOf(points));
      canvas?.relayout(nodeId);
      canvas?.bringIntoView(childKeys(points));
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
      if (!settled.some(({ score }) => score >= GOOD_SCORE)) return;
      canvas?.celebrateAtViewport(isEnd ? 'finish' : 'hit');
      playSound(isEnd ? 'cheer' : 'applause');
    },

    leave(): void {
      if (shownId === null) return;
      const left = shownId;
      batch(putBack);
      canvas?.clearCelebration();
      canvas?.relayout(left);
    },
  };
}
