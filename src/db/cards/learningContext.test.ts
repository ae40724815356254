/*
 * Runs learningContextOf against nodes, sessions and a flashcard made with the ordinary insert
 * functions. Each lesson is an assistant message whose node changes name the nodes it touched,
 * because the lookup searches that stored text.
 */
import { expect, it } from 'vitest';
import type { NodeChange } from '../../shared/records/learning.ts';
import { createNode } from '../maps/mindmaps.ts';
import { appendMessages, insertSession } from '../sessions.ts';
import { useTemporaryDatabase } from '../temporaryDatabase.fixture.ts';
import { insertFlashcard } from './flashcards.ts';
import { learningContextOf } from './learningContext.ts';

useTemporaryDatabase();

it('finds the class that has taught a point, or the nearest one above it, however many lessons came since', () => {
  const node = (title: string, parent_id: number | null = null) =>
    createNode({ mindmap_id: 1, title, parent_id }).id;
  const root = node('经济学');
  const [price, rent] = [node('价格', root), node('利息', root)];
  const [mine, deeper, alone] = [node('我的例子', price), node('例外', rent), node('自己画的', root)];
  const lesson = (id: number, ...taught: number[]) => {
    const session = insertSession({
      course_id: 5,
      current_lesson_id: id,
      current_segment_id: id + 10,
      mindmap_id: 1,
      agent_id: null,
    });
    // A field has to follow nodeId: the lookup searches for the id with the comma behind it, which
    // also keeps node 1 from matching 12.
    const changes = taught.map((nodeId) => ({ type: 'update', nodeId, title: '' }) as NodeChange);
    appendMessages(session.id, [{ role: 'assistant', content: '', nodeChanges: { markerId: 1, changes } }]);
    return { course_id: 5, lesson_id: id, segment_id: id + 10, session_id: session.id };
  };
  const first = lesson(1, price);
  const second = lesson(2, rent, price);
  lesson(3);
  // Lessons 1 and 2 both touched price, and the earlier one wins. The two child nodes were never
  // taught and take the answer of their parent.
  expect([price, mine, rent, deeper].map(learningContextOf)).toEqual([first, first, second, second]);

  const nothing = { course_id: null, lesson_id: null, segment_id: null, session_id: null };
  // Root was never taught either, so the walk up from alone ends empty; 99 is no node.
  expect([alone, 99, null].map(learningContextOf)).toEqual([nothing, nothing, nothing]);
  // Its class is deleted, or goes on beside another map.
  const known = { course_id: 5, lesson_id: 4, segment_id: 14, session_id: 9 };
  // No session is stored for lesson 4, so only the card's own columns can answer.
  insertFlashcard({ ...known, node_id: alone, front: '问', back: '答', question_type: 'true_false' });
  expect(learningContextOf(alone)).toEqual(known);
});
