/*
 * Checks how done steps, ready steps and taught dependencies follow from the messages and the
 * plan. Plain messages and bare steps go straight into the functions, so no class or database is
 * needed.
 */
import { expect, test } from 'vitest';
import type { PlanStep, SessionMessage } from '../shared/records/learning.ts';
import { doneSteps, nextReadyStep, readySteps, taughtDependencies } from './progress.ts';

const said = (step?: number, stepDone?: boolean): SessionMessage => ({
  role: 'assistant',
  content: '',
  step,
  stepDone,
});

// In the third row step 2 is done by its own message, though the current step is 0 and no earlier
// step is filled in.
test.each([
  ['nothing was said', [], 2, [0, 1]],
  ['a step was begun and left', [said(1)], 3, [0, 2]],
  ['a later step was finished first', [said(2, true), said(0)], 0, [2]],
  ['the class has ended', [said()], 0, []],
])('when %s, the steps before the current one count as done', (_, messages, current, done) => {
  expect([...doneSteps(messages, current)].sort()).toEqual(done);
});

test('a step waits for what it rests on, but not for what comes later or is missing', () => {
  const steps = [
    { n: 1, builds_on: [] },
    { n: 5, builds_on: [1, 9] },
    { n: 3, builds_on: [5, 1, 7] },
    { n: 7, builds_on: [] },
  ] as unknown as PlanStep[];
  const ready = (...done: number[]) => readySteps(steps, new Set(done));
  // With 0 and 1 done, place 2 is ready although its 7 stands at place 3, which comes later.
  expect([ready(), ready(0), ready(0, 1), ready(0, 1, 2, 3)]).toEqual([[0, 3], [1, 3], [2, 3], []]);
  expect(nextReadyStep(steps, new Set([0, 1, 2, 3]))).toBe(4);
  expect(taughtDependencies(steps, 2, new Set([0, 3])).map(({ n }) => n)).toEqual([1, 7]);
  expect(taughtDependencies(steps, 4, new Set([0]))).toEqual([]);
});
