import { afterEach, beforeEach, expect, test } from 'vitest';
import { deck, type Engine, startEngine } from '../../ai/engine.fixture.ts';
import { insertFlashcard } from '../../db/cards/flashcards.ts';
import { editNode } from '../../db/maps/edits.ts';
import { getTaskById } from '../../db/tasks.ts';
import { openRecall } from '../../practice/recall/coach.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import type { MindmapNode } from '../../shared/records/mindmap.ts';
import type { Task } from '../../shared/records/task.ts';
import { aiHandlers } from './ai.ts';
import { coverageHandlers } from './coverage.ts';
import { recallHandlers } from './recall.ts';
import { reviewHandlers } from './review.ts';

let engine: Engine;
let node: MindmapNode;
beforeEach(async () => {
  engine = await startEngine();
  engine.provider('ok');
  node = engine.node({
    content: '在膜上。',
    description: deck({ title: '一', steps: [{ say: '先看水。' }] }),
  });
});
afterEach(() => engine.close());

const expand = (prompt = '') =>
  aiHandlers['ai:startTask']({
    task_type: 'expand',
    mindmap_id: node.mindmap_id,
    node_id: node.id,
    prompt,
  }) as Task;
async function end({ id }: Task): Promise<number> {
  await eventually(() => expect(getTaskById(id)!.status).toBe('completed'));
  return id;
}
const recall = () => openRecall(node.id, null).session_id;
const question = { card_id: null, round_id: 1_735_000_000_000, question: '为什么？' };

/** What is asked, and the same with another text. */
const ASKED: Record<string, [ask: () => unknown, askOther: () => unknown]> = {
  'an expansion': [() => end(expand()), () => end(expand('只要两个'))],
  'an animation': [
    () => aiHandlers['ai:generateSlideAnimation']({ nodeId: node.id, slideIndex: 0 }),
    () => {
      editNode({ id: node.id, description: deck({ title: '二', steps: [{ say: '再看光。' }] }) });
      return aiHandlers['ai:generateSlideAnimation']({ nodeId: node.id, slideIndex: 0 });
    },
  ],
  'an answer in recall': [
    () => recallHandlers['recall:coach:turn'](recall(), '在膜上'),
    () => recallHandlers['recall:coach:turn'](recall(), '不知道'),
  ],
  'an answer in review': [
    () => reviewHandlers['review:ask']({ ...question, node_id: node.id }),
    () => reviewHandlers['review:ask']({ ...question, node_id: node.id, question: '怎么样？' }),
  ],
  'a check of coverage': [
    () => coverageHandlers['coverage:evaluate'](node.id),
    () => {
      insertFlashcard({
        node_id: node.id,
        front: '水',
        back: '',
        correct_answer: '对',
        question_type: 'true_false',
      });
      return coverageHandlers['coverage:evaluate'](node.id);
    },
  ],
};

test.each(Object.entries(ASKED))(
  '%s that two devices ask for at once is paid once',
  async (_, [ask, askOther]) => {
    const [first, second] = await Promise.all([ask(), ask()]);
    expect(second).toEqual(first);
    expect(engine.model.requests).toHaveLength(1);
    await Promise.all([ask(), askOther()]);
    expect(engine.model.requests).toHaveLength(3);
  },
);

test('the end of a recall, and cards for what is missing, come once too', async () => {
  const session = recall();
  const finish = () => recallHandlers['recall:coach:finish'](session);
  const [first, second] = await Promise.all([finish(), finish()]);
  expect(second).toEqual(first);
  expect(engine.model.requests).toHaveLength(1);
  const fill = () => coverageHandlers['coverage:fillGaps'](node.id, true);
  const [{ cards }, again] = await Promise.all([fill(), fill()]);
  expect(cards).not.toHaveLength(0);
  expect(again.cards).toEqual(cards);
  expect(engine.model.requests).toHaveLength(3);
});

test('an expansion that was stopped is made when it is asked for again', async () => {
  const stopped = expand();
  aiHandlers['ai:stopTask'](stopped.id);
  const again = expand();
  expect(again.id).not.toBe(stopped.id);
  expect(expand().id).toBe(again.id);
  await end(again);
});
