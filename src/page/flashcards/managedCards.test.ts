import { createRoot } from 'solid-js';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { startTestHost, type TestHost } from '../../bridge/testHost.fixture.ts';
import { insertFlashcard, setNodeNoCards } from '../../db/cards/flashcards.ts';
import { getReviewCard } from '../../db/cards/reviewCards.ts';
import { getDatabase } from '../../db/index.ts';
import { createNode } from '../../db/maps/mindmaps.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import { isOutOfReview } from '../ui/cardLabels.ts';
import { courseChoices } from './cardFilter.ts';
import { createManagedCards, type ManagedCards } from './managedCards.ts';

let host: TestHost;
let all: ManagedCards;
let leave: () => void;
beforeEach(async () => {
  host = startTestHost();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  getDatabase().exec(
    `INSERT INTO learning_courses (kb_id, name, created_at, updated_at) VALUES (1, 'Biology', 1, 1), (2, '', 1, 1)`,
  );
  const card = { question_type: 'true_false', back: '因为' } as const;
  insertFlashcard({ ...card, front: '水从哪里来？' });
  insertFlashcard({ ...card, front: '光反应', course_id: 1, collected: 1 });
  insertFlashcard({ ...card, front: '暗反应', course_id: 2, importance: 0 });
  createRoot((dispose) => {
    leave = dispose;
    all = createManagedCards();
  });
  await eventually(() => expect(all.cards()).toHaveLength(3));
});
afterEach(() => {
  leave();
  vi.restoreAllMocks();
});

it('finds cards by their words, their course and whether they are collected', () => {
  expect(courseChoices(all.cards()!)).toEqual([
    [2, '课程 #2'],
    [1, 'Biology'],
    ['manual', '自己整理'],
  ]);
  const listed = (wanted: Parameters<typeof all.narrow>[0]) => {
    all.narrow({ text: '', course: 'all', collection: 'all', ...wanted });
    return all.listed();
  };
  expect(listed({})).toEqual([3, 2, 1]);
  expect(listed({ text: ' BIO ' })).toEqual([2]);
  expect(listed({ text: '水', collection: 'uncollected' })).toEqual([1]);
  expect(listed({ course: 'manual' })).toEqual([1]);
  expect(listed({ course: 2, collection: 'collected' })).toEqual([]);
});

it('does what was chosen to the selected cards, and then selects none', async () => {
  all.toggle(3);
  all.toggleAll();
  expect(all.chosen()).toEqual([3, 2, 1]);
  await all.collectChosen(true);
  expect([all.notice(), all.chosen()]).toEqual([
    '已收藏 2 张，其中 1 张标了「不重要」或「无需卡片」，改回来才进复习。',
    [],
  ]);
  expect(all.cards()!.map(({ collected }) => collected)).toEqual([1, 1, 1]);
  all.toggleAll();
  await all.collectChosen(true);
  expect(all.notice()).toMatch(/^这一批都已经收藏了，其中 1 张标了/);
  all.toggle(1);
  await all.collectChosen(true);
  expect(all.notice()).toBe('这一批都已经收进复习了。');

  all.toggle(1);
  all.askToDelete();
  expect(all.deleting()).toBe(1);
  all.toggle(2);
  expect(all.deleting()).toBe(0);
  await all.deleteChosen();
  expect([all.notice(), all.listed()]).toEqual(['已删除 2 张闪卡，其答疑记录一并清除。', [3]]);
});

it('changes one card, or says why not', async () => {
  const card = () => all.byId().get(3)!;
  await all.setImportance(card(), 0);
  expect(all.notice()).toBe('');
  await all.setImportance(card(), 2);
  expect(all.notice()).toBe('已归入「需掌握」。');
  host.fail('review:setCollected');
  await all.toggleCollected(card());
  expect([all.error(), all.notice(), card().collected]).toEqual(['没连上', '', 0]);
  await all.toggleCollected(card());
  expect([all.error(), card().collected, getReviewCard(3)!.collected]).toEqual(['', 1, 1]);
  await all.setImportance(card(), 0);
  await all.setImportance(card(), 1);
  expect(all.notice()).toBe('已归入「一般重要」，这张卡回到复习队列');
});

it('promises no review to a card whose node wants none', async () => {
  const node_id = createNode({ mindmap_id: 1, title: '历史' }).id;
  const { id } = insertFlashcard({ node_id, question_type: 'true_false', front: '柳树', back: '因为' });
  setNodeNoCards(node_id, true);
  await all.reload();
  const card = () => all.byId().get(id)!;
  await all.toggleCollected(card());
  expect([all.notice(), isOutOfReview(card())]).toEqual([
    '已收藏。它的知识点标了「无需卡片」，改回来之后这张卡才进复习。',
    true,
  ]);
});

it('keeps every press, also when the host is slow, and tells of the one that failed', async () => {
  host.fail('review:setCollected', 2);
  all.toggle(2);
  const presses = [1, 3, 1].map((id) => all.toggleCollected(all.byId().get(id)!));
  insertFlashcard({ question_type: 'true_false', front: '在别处新做的', back: '因为' });
  await Promise.all([...presses, all.setImportance(all.byId().get(1)!, 3)]);
  expect(getReviewCard(1)).toMatchObject({ collected: 1, importance: 3 });
  expect([getReviewCard(3)!.collected, all.error(), all.chosen()]).toEqual([0, '没连上', [2]]);
  expect(all.listed()).toEqual([4, 3, 2, 1]);
});

it('searches also among the cards that are too old for the list', async () => {
  const numbers = 'WITH RECURSIVE n(i) AS (SELECT 4 UNION ALL SELECT i + 1 FROM n WHERE i < 2010)';
  getDatabase().exec(`${numbers}
    INSERT INTO flashcards (front, back, created_at) SELECT i, '因为', ${Date.now()} FROM n`);
  await all.reload();
  expect([all.isCut(), all.listed().length, all.byId().has(2)]).toEqual([true, 2000, false]);
  for (const [filter, ids] of [
    [{ text: ' 光反应' }, [2]],
    [{ text: 'bio' }, [2]],
    [{ text: '没有' }, []],
    [{ text: '', collection: 'collected' }, [2]],
  ] as const) {
    all.narrow(filter);
    expect(all.isSearching()).toBe(true);
    await eventually(() => expect(all.isSearching()).toBe(false));
    expect(all.listed()).toEqual(ids);
  }
  // Another course, or a card that was changed, is no other question.
  await all.toggleCollected(all.byId().get(2)!);
  all.narrow({ course: 1 });
  expect(all.isSearching()).toBe(false);
});
