/*
 * Checks on plain records, without a host, which class a lesson goes on with and in what order the
 * maps of a course come. A class that has ended is out of the question for the first, yet still
 * counts for the second.
 */
import { expect, test } from 'vitest';
import type { SessionHistoryEntry } from '../../shared/records/learning.ts';
import { openClassOn, taughtMaps } from './heldClasses.ts';

const [LESSON, HERE, ELSEWHERE] = [7, 1, 2];

/** Newest first, as the host lists them: the id tells when it was begun, `day` when the learner was there last. */
const held = (id: number, mindmap_id: number, day: number | null, more: Partial<SessionHistoryEntry> = {}) =>
  ({
    id,
    mindmap_id,
    lesson_id: LESSON,
    attended_at: day === null ? null : `2026-03-0${day}T08:00:00.000Z`,
    completed_at: null,
    ...more,
  }) as SessionHistoryEntry;
const ended = { completed_at: '2026-03-09T08:00:00.000Z' };

// In the third row no class is on map 1, so the last attendance decides: day 5 gives id 2,
// although id 3 is listed first.
test.each<[string, SessionHistoryEntry[], number | undefined]>([
  [
    'none that has ended, nor one on another lesson',
    [held(2, HERE, 5, ended), held(1, HERE, 4, { lesson_id: 8 })],
    undefined,
  ],
  ['the one beside this map', [held(2, ELSEWHERE, 5), held(1, HERE, 4)], 1],
  ['the one elsewhere', [held(3, ELSEWHERE, 3), held(2, ELSEWHERE, 5)], 2],
  ['his own, before that of an AI beside this map', [held(2, HERE, null), held(1, ELSEWHERE, 4)], 1],
  ['that of an AI, which has taught the lesson already', [held(1, HERE, null)], 1],
])('the class that a lesson goes on with is %s', (_, classes, id) => {
  expect(openClassOn(classes, LESSON, HERE)?.id).toBe(id);
});

test('a course stays on the map on which the learner was taught last', () => {
  // Attended classes lead by day, 20 before 30; then the whole list follows in its own order,
  // repeats included.
  expect(taughtMaps([held(4, 40, null), held(3, 30, 3), held(2, 20, 5, ended)])).toEqual([
    20, 30, 40, 30, 20,
  ]);
});
