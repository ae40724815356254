import { afterEach, expect, it } from 'vitest';
import { insertFlashcard, setNodeNoCards } from '../db/cards/flashcards.ts';
import { listDue } from '../db/cards/reviewCards.ts';
import { getDatabase } from '../db/index.ts';
import { createNode } from '../db/maps/mindmaps.ts';
import { useTemporaryDatabase } from '../db/temporaryDatabase.fixture.ts';
import { forecastReviews, nodeStats, stats } from './due.ts';
import { grade } from './grade.ts';

useTemporaryDatabase();

const zone = process.env.TZ;
afterEach(() => {
  if (zone === undefined) delete process.env.TZ;
  else process.env.TZ = zone;
});

const local = (text: string) => new Date(text);

it('counts a card on its own day where a day has no midnight', () => {
  process.env.TZ = 'Africa/Cairo';
  const due = local('2026-04-26T00:30').getTime() / 1000;
  const { forecast } = forecastReviews([due], local('2026-04-24T12:00'));
  expect(forecast.find(({ count }) => count > 0)?.date).toBe('2026-04-26');
});

it('has seven days also when one of them lasts 25 hours', () => {
  process.env.TZ = 'Europe/Berlin';
  const { forecast } = forecastReviews([], local('2026-10-24T12:00'));
  const days = [24, 25, 26, 27, 28, 29, 30].map((day) => `2026-10-${day}`);
  expect(forecast.map(({ date }) => date)).toEqual(days);
});

it('counts what is overdue today, and what is due this second', () => {
  const now = local('2026-03-10T12:00');
  const at = (hours: number) => now.getTime() / 1000 + hours * 3600;
  const times = [null, at(-90), at(0), at(1), at(24), at(999)];
  const { total, due, forecast } = forecastReviews(times, now);
  expect([total, due, ...forecast.map(({ count }) => count)]).toEqual([6, 3, 4, 1, 0, 0, 0, 0, 0]);
  for (const time of times) card(null, time);
  expect(stats(now)).toEqual({ total, due, forecast, uncollected: 0, next_due: at(1) });
});

const now = Math.floor(Date.now() / 1000);

function card(nodeId: number | null, nextReview: number | null, more: object = {}): number {
  const { id } = insertFlashcard({
    node_id: nodeId,
    front: '问',
    back: '答',
    question_type: 'true_false',
    collected: 1,
    ...more,
  });
  getDatabase().prepare('UPDATE flashcards SET next_review = ? WHERE id = ?').run(nextReview, id);
  return id;
}

it('reviews what is collected, wanted and due; all other cards still count as cards', () => {
  const [node, muted] = ['点', '静'].map((title) => createNode({ mindmap_id: 7, title }).id);
  const later = card(node!, now + 9999);
  const overdue = card(node!, now - 9999);
  const fresh = card(null, null, { course_id: 4 });
  card(node!, null, { importance: 0 });
  card(node!, null, { collected: 0 });
  card(muted!, null);
  setNodeNoCards(muted!, true);

  const ids = (options = {}) => listDue(200, options).map(({ id }) => id);
  expect(ids()).toEqual([fresh, overdue]);
  expect(ids({ includeNotDue: true, nodeId: node })).toEqual([overdue, later]);
  expect(ids({ courseId: 4 })).toEqual([fresh]);
  expect(stats()).toMatchObject({ total: 3, due: 2, uncollected: 1, next_due: now + 9999 });
  expect(nodeStats(7)).toEqual([
    { node_id: node, cards: 4, due: 1, mastery: 'unpracticed' },
    { node_id: muted, cards: 1, due: 0, mastery: 'muted' },
  ]);
  for (const id of [overdue, later]) grade(id, 4);
  expect(nodeStats(7)[0]).toMatchObject({ due: 0, mastery: 'strong' });
  getDatabase()
    .prepare('UPDATE flashcards SET last_review = ? WHERE id = ?')
    .run(now - 40 * 86400, later);
  expect(nodeStats(7)[0]).toMatchObject({ mastery: 'growing' });
});

it('asks the most important new cards first, and never leaves out what is being learned', () => {
  const fresh = [1, 3, 2, 3].map((importance) => card(null, null, { importance }));
  const learned = card(null, now - 60);
  getDatabase().prepare('UPDATE flashcards SET state = 1 WHERE id = ?').run(learned);
  const [ordinary, first, third, second] = fresh;
  const round = (limit: number) => listDue(limit).map(({ id }) => id);
  expect(round(9)).toEqual([first, second, third, ordinary, learned]);
  expect(round(3)).toEqual([first, second, learned]);
});
