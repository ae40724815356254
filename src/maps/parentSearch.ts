/** Finds the cards below which proposals hang theirs, on the map as the proposals before them have left it. */
import type { NodeChange } from '../shared/records/learning.ts';
import type { OutlineNode } from '../shared/records/mindmap.ts';
import { titleKey } from '../shared/titleKey.ts';
import type { NodeProposal } from './nodeProposals.ts';

export function createParentSearch(outline: readonly OutlineNode[]) {
  const ids = new Set<number | string>(outline.map(({ id }) => id));
  const older = new Map(outline.toReversed().map(({ id, title }) => [titleKey(title), id]));
  const made = new Map<string, number>();
  let root = outline.find(({ parent_id }) => parent_id === null)?.id ?? null;

  return {
    /** The card that the proposal names, one of its own batch first; else the root, which only an empty map lacks. */
    find({ parentId, parentTitle }: NodeProposal): number | null {
      if (parentId !== undefined) return ids.has(parentId) ? (parentId as number) : root;
      const title = titleKey(parentTitle);
      return (title && (made.get(title) ?? older.get(title))) || root;
    },
    /** Takes in what a proposal has changed. */
    note({ type, nodeId, title }: NodeChange): void {
      const titles = type === 'create' ? made : older;
      if (!titles.has(titleKey(title))) titles.set(titleKey(title), nodeId);
      ids.add(nodeId);
      root ??= nodeId;
    },
  };
}

export type ParentSearch = ReturnType<typeof createParentSearch>;
