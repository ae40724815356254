import { expect, it } from 'vitest';
import type { SegmentRef } from '../shared/records/learning.ts';
import { type LessonDraft, soundLessons } from './drafts.ts';

const window = [
  { id: 31, title: '光反应' },
  { id: 32, title: '暗反应' },
];
const draft = (segments: object[], more: Partial<LessonDraft> = {}): LessonDraft => ({
  title: ' 水从哪里来 ',
  goal: '说得出',
  est_minutes: 25,
  segments: segments as LessonDraft['segments'],
  assumes: undefined,
  ...more,
});
const ref = (segment_id: number, role: SegmentRef['role'] = 'main', range_hint = ''): SegmentRef => ({
  segment_id,
  role,
  range_hint,
});
const fallback = [{ title: '光反应', goal: '', est_minutes: 0, segment_refs: [ref(31)] }];

it.each([
  ['nothing', []],
  ['one segment taught in two lessons', [draft([ref(31)]), draft([ref(32), ref(31)])]],
  ['the first segment as background only', [draft([ref(31, 'context'), ref(32)])]],
  ['only lessons without a title or a known text', [draft([ref(31)], { title: ' ' }), draft([ref(9)])]],
])('makes one lesson of the first segment when the model gives %s', (_, drafts) => {
  expect(soundLessons(drafts, window)).toEqual(fallback);
});

it('keeps what can be used of each lesson', () => {
  const drafts = [
    draft([ref(31, 'part', ' 3.1 '), { segment_id: 32, role: 'summary' }, ref(77), { segment_id: '32' }]),
    draft([ref(31, 'part', ' ')], { title: '氧', goal: null, est_minutes: '30' }),
    draft([ref(9)]),
  ];
  expect(soundLessons(drafts, window)).toEqual([
    { title: '水从哪里来', goal: '说得出', est_minutes: 25, segment_refs: [ref(31, 'part', '3.1'), ref(32)] },
    { title: '氧', goal: '', est_minutes: 30, segment_refs: [ref(31)] },
  ]);
});

it.each([
  [4.4, 0],
  [4.5, 5],
  [240, 240],
  [240.5, 0],
  [undefined, 0],
])('estimates %j minutes as %i', (est_minutes, minutes) => {
  expect(soundLessons([draft([ref(31)], { est_minutes })], window)[0]!.est_minutes).toBe(minutes);
});
