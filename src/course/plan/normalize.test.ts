import { expect, it } from 'vitest';
import { normalizeLessonPlan } from './normalize.ts';

it('reads what a model has left out or written carelessly', () => {
  const steps = [
    { n: 2, name: ' 光反应 ', builds_on: ['1', null, 2, 'x', 1.5], new_terms: [' 类囊体 ', '', null] },
    '不是步骤',
    { n: '1', question: 3, formulas: '6CO2' },
  ];
  expect(normalizeLessonPlan({ goal: ' 说得出 ', spine: null, diagram: {}, steps })).toEqual({
    goal: '说得出',
    spine: '',
    diagram: '',
    steps: [
      expect.objectContaining({ n: 2, name: '光反应', builds_on: [1, 0], new_terms: ['类囊体'] }),
      expect.objectContaining({ n: 3, name: '步骤3', question: '3', formulas: [] }),
    ],
    exit_question: '',
    reordered_from_source: [],
  });
  expect(normalizeLessonPlan(null).steps).toEqual([]);
});

it.each([
  [
    [1, 1, 2],
    [1, 2, 3],
  ],
  [
    [5, 5],
    [5, 6],
  ],
  [
    [3, 1, 1],
    [3, 1, 4],
  ],
])('gives the steps %j numbers of their own', (given, numbers) => {
  const steps = given.map((n) => ({ n }));
  expect(normalizeLessonPlan({ steps }).steps.map(({ n }) => n)).toEqual(numbers);
});
