import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import {
  cardSourceLabel,
  cardStateLabel,
  formatDueIn,
  formatNextRecall,
  formatNextReview,
} from './cardLabels.ts';

beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 10, 22) }));
afterEach(() => void vi.useRealTimers());

const HOUR = 1 / 24;

it.each([
  [null, '已到期', '已到期', '下次到期时间还没排上'],
  [-5, '已到期', '已到期', '今天就能再回想一遍'],
  [1 * HOUR, '今天到期', '今天到期', '今天就能再回想一遍'],
  [10 * HOUR, '明天复习', '1 天后', '明天再回想一遍'],
  [25 * HOUR, '明天复习', '1 天后', '明天再回想一遍'],
  [27 * HOUR, '2 天后复习', '2 天后', '2 天后再回想一遍'],
  [3, '3 天后复习', '3 天后', '3 天后再回想一遍'],
  [45, '2 个月后复习', '2 个月后', '45 天后再回想一遍'],
  [400, '1.1 年后复习', '1.1 年后', '400 天后再回想一遍'],
])('a card due in %s days: %s', (days, afterReview, inLists, ofRecall) => {
  const time = days === null ? null : Date.now() / 1000 + days * 86400;
  expect([formatNextReview(time), formatDueIn(time), formatNextRecall(time)]).toEqual([
    afterReview,
    inLists,
    ofRecall,
  ]);
});

const origin = { course_name: '', lesson_title: ' ', segment_title: ' ', segment_id: null };
it.each([
  [origin, '自己整理'],
  [{ ...origin, segment_id: 7 }, '片段 #7'],
  [{ ...origin, segment_title: '色素', course_name: '生物' }, '生物 · 色素'],
  [{ ...origin, segment_title: '色素', lesson_title: '光反应' }, '光反应'],
])('a card of %o comes from %s', (card, label) => expect(cardSourceLabel(card)).toBe(label));

it.each([
  [0, 5, 30, '新卡'],
  [2, 0, 30, '新卡'],
  [2, 3, 21, '已掌握'],
  [2, 3, 20, '已复习'],
  [3, 3, 40, '学习中'],
])('state %i after %i reviews with a stability of %i days is %s', (state, repetitions, stability, label) =>
  expect(cardStateLabel({ state, repetitions, stability })).toBe(label),
);
