import { createRoot } from 'solid-js';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { startTestHost, type TestHost } from '../../bridge/testHost.fixture.ts';
import { insertFlashcard } from '../../db/cards/flashcards.ts';
import { getReviewCard } from '../../db/cards/reviewCards.ts';
import { getDatabase } from '../../db/index.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import { type CardRound, createCardRound, type ReviewedNode } from './cardRound.ts';
import { createReviewStats } from './reviewStats.ts';

let host: TestHost;
let ids: number[];
let isSourceThere: boolean;
let leave = () => {};
beforeEach(() => {
  // A card that comes back in a minute is due today, but not just before midnight.
  vi.setSystemTime(new Date().setHours(12, 0, 0, 0));
  host = startTestHost();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  isSourceThere = true;
  ids = ['一', '二', '三'].map(
    (front, index) =>
      insertFlashcard({
        front,
        back: '因为',
        question_type: 'true_false',
        correct_answer: '对',
        node_id: index + 1,
        collected: index < 2,
      }).id,
  );
});
afterEach(() => {
  leave();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

async function startRound(node: ReviewedNode | null = null): Promise<CardRound> {
  const round = createRoot((dispose) => {
    leave = dispose;
    return createCardRound(node, async () => isSourceThere, createReviewStats());
  });
  await round.load();
  return round;
}
const repetitions = () => ids.map((id) => getReviewCard(id)?.repetitions);

it('grades a wrong answer at once; a right one waits for what the learner says', async () => {
  const round = await startRound();
  expect(round.cards().map(({ front }) => front)).toEqual(['一', '二']);
  await round.choose('错');
  expect(round.answer()).toMatchObject({ correct: false, rating: 1, nextReview: expect.any(Number) });
  await round.choose('对');
  round.advance();
  await round.choose('对');
  expect([repetitions(), round.answer()!.rating]).toEqual([[1, 0, 0], null]);
  await round.grade(4);
  expect([repetitions(), round.current(), round.graded().length]).toEqual([[1, 1, 0], undefined, 2]);
});

it('leaves the judgement to the learner where an old file has kept no answer', async () => {
  getDatabase().exec(`UPDATE flashcards SET correct_answer = ''`);
  const round = await startRound();
  await round.choose('');
  expect([round.answer(), repetitions()[0]]).toEqual([
    { selected: '', correct: true, rating: null, nextReview: null },
    0,
  ]);
  await round.grade(3);
  expect([repetitions()[0], round.unanswered(), round.graded().length]).toEqual([1, 1, 1]);
});

it('asks again before a high grade when the answer was looked up', async () => {
  const round = await startRound();
  await round.peek(round.current()!);
  await round.choose('对');
  await round.grade(3);
  expect([round.pendingGrade(), repetitions()[0]]).toEqual([3, 0]);
  round.cancelGrade();
  await round.grade(4);
  await round.grade(4);
  expect([round.pendingGrade(), repetitions()[0]]).toEqual([4, 0]);
  await round.grade(4, true);
  expect([round.index(), repetitions()[0]]).toEqual([1, 1]);

  isSourceThere = false;
  await round.peek(round.current()!);
  expect(round.error()).toBe('这张卡的出处知识点已经不在思维导图上了');
  await round.choose('对');
  await round.grade(3);
  expect(repetitions()[1]).toBe(1);
});

it('keeps the card as it was when the host is away', async () => {
  const round = await startRound();
  host.fail('review:grade');
  await round.choose('错');
  expect([round.answer(), round.error()]).toEqual([undefined, '评分保存失败']);
  await round.choose('错');
  expect([round.answer()?.rating, round.error()]).toEqual([1, '']);
});

it('skips no card when the learner goes on before his grade is stored', async () => {
  await desktopAPI.review.setCollected([ids[2]!], true);
  const round = await startRound();
  await round.choose('对');
  const graded = round.grade(3);
  round.advance();
  await graded;
  expect([round.index(), repetitions()]).toEqual([1, [1, 0, 0]]);
});

it('goes on without a card that was deleted on another device', async () => {
  const round = await startRound();
  await desktopAPI.review.remove([ids[0]!]);
  await round.choose('错');
  expect([round.current()?.id, round.error()]).toEqual([
    ids[1],
    '刚才那张卡已经在别处删掉了，这一轮不再问它',
  ]);
  await desktopAPI.review.remove([ids[1]!]);
  await round.choose('对');
  await round.grade(3);
  expect([round.current(), round.cards()]).toEqual([undefined, []]);
});

it('a deleted card leaves the round to its neighbour, and one that is unimportant stays until the end', async () => {
  const round = await startRound();
  await round.setImportance(round.current()!, 0);
  expect([round.cards().length, round.current()!.importance]).toEqual([2, 0]);
  round.moveTo(1);
  await round.remove(round.current()!);
  expect([round.current()?.id, getReviewCard(ids[1]!)]).toEqual([ids[0], null]);
  await round.remove(round.current()!);
  expect(round.cards()).toEqual([]);
});

it('neither misses nor promises what the learner has taken out of review meanwhile', async () => {
  const round = await startRound();
  await round.choose('错');
  const { nextReview } = round.answer()!;
  expect([round.unanswered(), round.returns()]).toEqual([1, [nextReview]]);
  await round.setImportance(round.current()!, 0);
  round.advance();
  await round.setImportance(round.current()!, 0);
  expect([round.unanswered(), round.graded().length, round.returns()]).toEqual([0, 1, []]);
});

it('tells how many come back today: what was forgotten, and what was hard', async () => {
  const round = await startRound();
  await round.choose('错');
  round.advance();
  await eventually(() => expect(round.laterToday()).toBe(1));
  await round.choose('对');
  await round.grade(2);
  await eventually(() => expect([round.laterToday(), round.returns().length]).toEqual([2, 1]));
});

it('reviews one node, due or not, and tells a node without cards from one whose cards wait to be collected', async () => {
  await desktopAPI.review.grade({ card_id: ids[0]!, rating: 4 });
  const round = await startRound({ id: 1, title: '点' });
  expect(round.cards().map(({ id }) => id)).toEqual([ids[0]]);
  await round.showAllDue();
  expect([round.node(), round.cards().map(({ id }) => id)]).toEqual([null, [ids[1]]]);
  expect((await startRound({ id: 3, title: '点' })).isAsleep()).toBe(true);
  expect((await startRound({ id: 9, title: '点' })).isAsleep()).toBe(false);
});

it('brings the next card to whoever waits for it', async () => {
  const fallDue = getDatabase().prepare('UPDATE flashcards SET next_review = ?');
  fallDue.run(Date.now());
  const round = await startRound();
  expect(round.cards()).toEqual([]);
  fallDue.run(1);
  await round.stats.reload();
  await eventually(() => expect(round.cards()).toHaveLength(2));
});

it('asks nothing again that was answered on another device', async () => {
  const round = await startRound();
  await desktopAPI.review.grade({ card_id: ids[0]!, rating: 3 });
  await eventually(() => expect(round.current()?.id).toBe(ids[1]));
  await round.choose('错');
  expect(round.cards()).toHaveLength(1);
});
