/** A node and all that is above it, read without their decks: a deep node would bring many. */
import type { StoredNode } from '../../shared/records/mapChange.ts';
import { walkUp } from '../../shared/tree.ts';
import { getDatabase } from '../index.ts';

export type ChainNode = Pick<StoredNode, 'id' | 'parent_id' | 'title' | 'from_question'>;

/** The node, its parent, and so on up to the root. */
export function nodeChain(nodeId: number, limit?: number): ChainNode[] {
  const read = getDatabase().prepare('SELECT id, parent_id, title, from_question FROM nodes WHERE id = ?');
  return walkUp(nodeId, (id) => read.get(id) as ChainNode | undefined, limit);
}
