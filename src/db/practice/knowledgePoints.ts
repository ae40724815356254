import { getDatabase } from '../index.ts';

/**
 * The nodes of a map that hold something to learn, a card or a text, and whether the learner wants cards for them. Indexes
 * tell nearly all of it. The row itself, which a deck makes long, is looked at only where there is no card.
 */
export function listKnowledgePoints(mindmapId: number): { id: number; no_cards: number }[] {
  return getDatabase()
    .prepare(
      `SELECT id, id IN (SELECT id FROM nodes WHERE no_cards <> 0) AS no_cards FROM nodes n
       WHERE mindmap_id = @mindmapId AND id NOT IN (SELECT id FROM nodes WHERE node_type = 'root')
         AND (EXISTS (SELECT 1 FROM flashcards WHERE node_id = n.id)
           OR (SELECT TRIM(content, @blanks) <> '' OR TRIM(description, @blanks) <> '' FROM nodes WHERE id = n.id))`,
    )
    .all({ mindmapId, blanks: ' \t\r\n\u3000' }) as ReturnType<typeof listKnowledgePoints>;
}
