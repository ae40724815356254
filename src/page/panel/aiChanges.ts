/** What a model has changed on an open map in one turn: told in words, highlighted, and ready to be undone as a whole. */
import { appliedStep } from '../../shared/appliedChanges.ts';
import type { NodeChange } from '../../shared/records/learning.ts';
import type { WorkspaceScope } from '../workspace/scope.ts';

const CHANGE_VERBS: Record<NodeChange['type'], string> = { create: '新增', update: '更新', move: '移动' };

/** "新增「光反应」、更新「暗反应」" */
export function describeNodeChanges(changes: readonly Pick<NodeChange, 'type' | 'title'>[]): string {
  return changes.map(({ type, title }) => `${CHANGE_VERBS[type]}「${title}」`).join('、');
}

/** Gives the number of the turn in the undo history; 0 when nothing was changed. */
export function recordAiTurn({ mm, cv, undo }: WorkspaceScope, changes: readonly NodeChange[]): number {
  const { mindmap } = mm.mindmapState;
  cv.setHighlightedNodes(new Set(changes.map(({ nodeId }) => String(nodeId))));
  if (changes.length === 0 || !mindmap) return 0;
  return undo.recordTurn({ change: appliedStep(mindmap.id, changes), folding: new Map() });
}
