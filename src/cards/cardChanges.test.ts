import { afterEach, beforeEach, expect, it } from 'vitest';
import { closeWindows, openWindow } from '../ai/engine.fixture.ts';
import { insertFlashcard } from '../db/cards/flashcards.ts';
import { getReviewCard } from '../db/cards/reviewCards.ts';
import { getDatabase } from '../db/index.ts';
import { createNode } from '../db/maps/mindmaps.ts';
import { dumpDatabase, useTemporaryDatabase } from '../db/temporaryDatabase.fixture.ts';
import type { Grade } from '../shared/records/flashcard.ts';
import { collectCards, gradeInReview, removeCards } from './cardChanges.ts';

useTemporaryDatabase();

let told: unknown[];
beforeEach(() => {
  told = [];
  openWindow((event, payload) => told.push([event, payload]));
});
afterEach(closeWindows);

const card = (more = {}) =>
  insertFlashcard({ front: '问', back: '答', question_type: 'single_choice', options: ['甲'], ...more }).id;

it('a grade moves the card on and is told to every page', () => {
  const id = card();
  const graded = gradeInReview(id, 4);
  expect(graded).toMatchObject({ id, state: 2, repetitions: 1, options: ['甲'] });
  expect(graded.next_review).toBeGreaterThan(Date.now() / 1000 + 86400);
  expect(told).toEqual([['review:changed', { card_id: id, rating: 4 }]]);
});

it.each([0, 2.5, 5, '3'])('%j is no grade', (rating) => {
  const id = card();
  const before = dumpDatabase();
  expect(() => gradeInReview(id, rating as Grade)).toThrow(`无效的复习评分: ${rating}`);
  expect(() => gradeInReview(999, 3)).toThrow('闪卡不存在: 999');
  expect([dumpDatabase(), told]).toEqual([before, []]);
});

it('a deleted card takes all that was asked about it along', () => {
  const [gone, kept] = [card(), card()];
  for (const id of [gone, kept]) {
    getDatabase().exec(`
      INSERT INTO review_sessions (card_id, round_id, started_at) VALUES (${id}, 1, 1);
      INSERT INTO review_messages (card_id, role, content, created_at) VALUES (${id}, 'user', '问', 1);
      INSERT INTO review_materials (session_id, card_id, kind, title, content, chars, created_at)
        VALUES (1, ${id}, 'text', '材', '料', 1, 1);`);
  }
  expect(removeCards([gone, gone, -1, 'x'])).toBe(1);
  const { flashcards, review_sessions, review_messages, review_materials } = dumpDatabase();
  expect(flashcards).toMatchObject([{ id: kept }]);
  for (const rows of [review_sessions, review_messages, review_materials]) {
    expect(rows).toMatchObject([{ card_id: kept }]);
  }
  expect(removeCards([gone])).toBe(0);
  expect(told).toEqual([['review:changed', { card_id: 0, rating: 0 }]]);
});

it('only a change is told', () => {
  const id = card();
  expect([collectCards([id], true), collectCards([id], true)]).toEqual([1, 0]);
  expect(told).toHaveLength(1);
});

it('a card lies on the map of its node, else on that of the class that made it', () => {
  const node_id = createNode({ mindmap_id: 7, title: '点' }).id;
  getDatabase().exec('INSERT INTO learning_sessions (course_id, mindmap_id, created_at) VALUES (1, 8, 1)');
  const cards = [card({ node_id, session_id: 1 }), card({ node_id: 99, session_id: 1 }), card()];
  expect(cards.map((id) => getReviewCard(id)!.mindmap_id)).toEqual([7, 8, null]);
});
