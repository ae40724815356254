/** Which lesson stands behind a node: where the cards come from that are made of it outside a class. */
import { walkUp } from '../../shared/tree.ts';
import { getDatabase } from '../index.ts';

export interface LearningContext {
  course_id: number | null;
  lesson_id: number | null;
  segment_id: number | null;
  session_id: number | null;
}

interface Point {
  id: number;
  mindmap_id: number;
  parent_id: number | null;
}

/** The class that has taught the node, or the nearest one above it; nothing for what no class has ever touched. */
export function learningContextOf(nodeId: number | null): LearningContext {
  const place = getDatabase().prepare('SELECT id, mindmap_id, parent_id FROM nodes WHERE id = ?');
  for (const point of walkUp(nodeId, (id) => place.get(id) as Point | undefined)) {
    const context = firstClassOn(point) ?? firstCardOn(point);
    if (context) return context;
  }
  return { course_id: null, lesson_id: null, segment_id: null, session_id: null };
}

/** Later ones may only have mended or moved it. Looked for as text: the conversations of a map weigh megabytes. */
function firstClassOn({ id, mindmap_id }: Point): LearningContext | undefined {
  const context = getDatabase()
    .prepare(
      `SELECT course_id, current_lesson_id AS lesson_id, current_segment_id AS segment_id, id AS session_id
       FROM learning_sessions WHERE mindmap_id = ? AND instr(messages, ?) > 0 ORDER BY id LIMIT 1`,
    )
    .get(mindmap_id, `"nodeId":${id},`);
  return context as LearningContext | undefined;
}

/** A class may have gone on beside another map, or be deleted; its cards are still here. */
function firstCardOn({ id }: Point): LearningContext | undefined {
  const context = getDatabase()
    .prepare(
      `SELECT course_id, lesson_id, segment_id, session_id
       FROM flashcards WHERE node_id = ? AND course_id IS NOT NULL ORDER BY id LIMIT 1`,
    )
    .get(id);
  return context as LearningContext | undefined;
}
