import type { NodeChange } from '../../shared/records/learning.ts';

const CHANGE_VERBS: Record<NodeChange['type'], string> = { create: '新增', update: '更新', move: '移动' };

/** "新增「光反应」、更新「暗反应」" */
export function describeNodeChanges(changes: readonly Pick<NodeChange, 'type' | 'title'>[]): string {
  return changes.map(({ type, title }) => `${CHANGE_VERBS[type]}「${title}」`).join('、');
}
