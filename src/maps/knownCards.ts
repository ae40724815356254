import { getNode } from '../db/maps/mindmaps.ts';
import type { NodeTexts, SessionMessage } from '../shared/records/learning.ts';

/** What a model has read of the cards on a map, as it stood there then. Nothing else may it replace. */
export type KnownCards = ReadonlyMap<number, Partial<NodeTexts>>;

const TEXTS = ['title', 'content', 'description'] as const;

/** Which texts of a card still stand there as the model has read them. */
export function readTexts(known: KnownCards, id: number): readonly (keyof NodeTexts)[] {
  const node = getNode(id);
  return TEXTS.filter((field) => node && node[field] === known.get(id)?.[field]);
}

/** The cards that the tutor has made in these messages, as his last change has left them. */
export function writtenCards(messages: readonly Pick<SessionMessage, 'nodeChanges'>[]): KnownCards {
  const written = new Map<number, NodeTexts>();
  for (const { nodeId, type, undo } of messages.flatMap(({ nodeChanges }) => nodeChanges?.changes ?? [])) {
    if (type === 'create') written.set(nodeId, undo.createdNode);
    const texts = written.get(nodeId);
    if (type !== 'update' || !texts) continue;
    // His addition to a card that somebody else had changed before tells him nothing of that.
    if (TEXTS.every((field) => texts[field] === undo.before[field])) {
      written.set(nodeId, { ...texts, ...undo.after });
    } else written.delete(nodeId);
  }
  return written;
}
