import { expect, test } from 'vitest';
import { getDatabase } from '../index.ts';
import { createNode } from '../maps/mindmaps.ts';
import { useTemporaryDatabase } from '../temporaryDatabase.fixture.ts';
import {
  ACTIVE_CARD_SQL,
  type FlashcardInput,
  getCollectedMap,
  getCorrectAnswers,
  insertFlashcard,
  listCourseFlashcards,
  listNodeFlashcards,
  setFlashcardsCollected,
  setFlashcardsImportance,
  setNodeNoCards,
  updateFlashcard,
} from './flashcards.ts';

useTemporaryDatabase();

const card = (input: Partial<FlashcardInput> = {}) =>
  insertFlashcard({ front: '问', back: '答', question_type: 'true_false', ...input });
const row = (id: number) =>
  getDatabase().prepare('SELECT * FROM flashcards WHERE id = ?').get(id) as Record<string, unknown>;

test.each([
  [2.9, 2],
  [0, 0],
  [3, 3],
  ['3', 1],
  [-1, 1],
  [4, 1],
  [Number.NaN, 1],
  [undefined, 1],
])('importance %j is stored as %i', (importance, stored) => {
  const { id } = card({ importance });
  expect(row(id).importance).toBe(stored);
});

test.each([
  [1, 1],
  ['1', 1],
  [true, 1],
  [2, 0],
  ['ja', 0],
  [undefined, 0],
])('a card made with collected %j stores %i', (collected, stored) => {
  const made = card({ collected });
  expect([made.collected, row(made.id).collected]).toEqual([stored, stored]);
});

test('editing a card leaves its schedule, its place in the deck and its origin', () => {
  const { id } = card({ collected: 1, lesson_id: 4, course_id: 2, options: ['甲'], correct_answer: '甲' });
  getDatabase().exec('UPDATE flashcards SET stability = 3.5, next_review = 99');
  const before = row(id);
  expect(
    updateFlashcard(id, { front: '新问', back: '新答', question_type: 'single_choice', importance: 3 }),
  ).toBe(true);
  expect(row(id)).toEqual({
    ...before,
    front: '新问',
    back: '新答',
    question_type: 'single_choice',
    options: '[]',
    correct_answer: '',
    importance: 3,
  });
  expect(updateFlashcard(99, { front: '', back: '', question_type: 'true_false' })).toBe(false);
});

test('many cards are marked at once; ids that are none are passed over', () => {
  const ids = Array.from({ length: 5 }, () => card({ correct_answer: '对' }).id);
  expect(setFlashcardsImportance([3, 3, '4', 0, 5, 77], 2)).toBe(2);
  expect(ids.map((id) => row(id).importance)).toEqual([1, 1, 2, 1, 2]);
  expect(setFlashcardsCollected([2], 'yes')).toBe(1);
  expect(getCollectedMap([1, 2, 99])).toEqual(
    new Map([
      [1, false],
      [2, true],
    ]),
  );
  expect(getCorrectAnswers([5])).toEqual(new Map([[5, '对']]));
  for (const none of [undefined, 'x', [], [0, '3']]) {
    expect([
      setFlashcardsImportance(none, 2),
      setFlashcardsCollected(none, true),
      getCollectedMap(none).size,
    ]).toEqual([0, 0, 0]);
  }
  const everything = Array.from({ length: 40_000 }, (_, index) => index + 1);
  expect(setFlashcardsCollected(everything, true)).toBe(4);
});

test('lists hold every card of a node, and of a course those that are wanted most', () => {
  card({ node_id: 3, importance: 0, correct_answer: '错' });
  card({ node_id: 3 });
  expect(listNodeFlashcards(3)).toEqual([
    { id: 1, front: '问', back: '答', correct_answer: '错', importance: 0 },
    { id: 2, front: '问', back: '答', correct_answer: '', importance: 1 },
  ]);
  for (const node_id of [null, 5, null]) card({ course_id: 4, node_id });
  card({ course_id: 6 });
  const ids = (most: number) => listCourseFlashcards(4, [3], most).map(({ id }) => id);
  expect([ids(9), ids(3), ids(1)]).toEqual([[1, 2, 3, 4, 5], [1, 2, 5], [2]]);
});

test('a card takes part in review when it is collected, important, and its node wants cards', () => {
  const [wanted, muted] = [1, 2].map(() => createNode({ mindmap_id: 1, title: '点' }).id);
  expect([setNodeNoCards(muted!, true), setNodeNoCards(99, true)]).toEqual([true, false]);
  const active = [card({ node_id: wanted, collected: 1 }), card({ node_id: 99, collected: 1 })];
  card({ node_id: wanted });
  card({ node_id: wanted, collected: 1, importance: 0 });
  card({ node_id: muted, collected: 1 });
  const found = getDatabase().prepare(`SELECT f.id FROM flashcards f WHERE ${ACTIVE_CARD_SQL}`).pluck().all();
  expect(found).toEqual(active.map(({ id }) => id));
});
