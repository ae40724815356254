import { expect, it } from 'vitest';
import type { Grade, Schedule } from '../shared/records/flashcard.ts';
import { cardRetrievability, stepCard } from './fsrs.ts';

const NOON = new Date('2026-03-10T12:00:00Z');
const DAY = 86400;
const seconds = NOON.getTime() / 1000;
const fresh: Schedule = {
  state: 0,
  stability: 0,
  difficulty: 0,
  repetitions: 0,
  lapses: 0,
  scheduled_days: 0,
  next_review: null,
  last_review: null,
};

/** One grade every ten seconds; the state and the wait after each. */
function graded(...grades: Grade[]): string {
  let schedule = fresh;
  const steps = grades.map((grade, index) => {
    const now = seconds + index * 10;
    schedule = stepCard(schedule, grade, new Date(now * 1000));
    const wait = schedule.next_review! - now;
    return `${schedule.state} in ${wait < DAY ? `${wait} s` : `${wait / DAY} days`}`;
  });
  return steps.join(', ');
}

it.each<[Grade[], string]>([
  [[3, 3, 3], '1 in 600 s, 2 in 2 days, 2 in 3 days'],
  [[1, 3], '1 in 60 s, 2 in 1 days'],
  [[2, 3], '1 in 360 s, 2 in 1 days'],
  [[4, 1, 3], '2 in 8 days, 3 in 600 s, 2 in 3 days'],
])('the grades %j lead to %s', (grades, expected) => {
  expect(graded(...grades)).toBe(expected);
});

it('remembers less as days go by, and nothing of what was never asked or just forgotten', () => {
  const card = stepCard(stepCard(fresh, 3, NOON), 3, NOON);
  const after = (days: number) => cardRetrievability(card, new Date((seconds + days * DAY) * 1000));
  expect(after(0)).toBe(1);
  expect(after(2)).toBeGreaterThan(after(30));
  expect(after(30)).toBeGreaterThan(0);
  expect(cardRetrievability(fresh, NOON)).toBe(0);
  expect(cardRetrievability({ ...card, last_review: null }, NOON)).toBe(0);
  for (const before of [fresh, card]) expect(cardRetrievability(stepCard(before, 1, NOON), NOON)).toBe(0);
  expect(cardRetrievability(stepCard(fresh, 3, NOON), NOON)).toBe(1);
});

it('grades a card whose last review lies ahead, as after a correction of the clock', () => {
  const card = stepCard(stepCard(fresh, 4, new Date('2027-01-01T12:00:00Z')), 4, NOON);
  expect(card.next_review).toBeGreaterThan(seconds);
});
