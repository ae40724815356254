/*
 * Holds conversations with prepared tutor answers, takes them back from a chosen message on, and
 * checks what the class, its current step and the tutor's next request look like afterwards. A
 * turn stores the learner's message and then the tutor's, so even places are the learner's and odd
 * ones the tutor's.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { SessionMessage } from '../shared/records/learning.ts';
import { type Class, openClass } from './class.fixture.ts';
import { sendMessage, startSession } from './controller.ts';
import { recallMessages } from './recallMessages.ts';

let lesson: Class;
beforeEach(async () => {
  lesson = await openClass();
});
afterEach(() => lesson.close());

const preview = { action: 'preview_segment', reply: '先说一句。' };
const part = { action: 'explain', reply: '讲一半。', correctness: 'correct', step_completed: false };
const rest = { ...part, reply: '讲完。', step_completed: true };
const send = (answer: string) => sendMessage(lesson.session().id, { answer });
const places = (messages: readonly SessionMessage[]) =>
  messages.map(({ step, stepDone }) => (stepDone ? `${step}✓` : step));

test('a class goes back to the first step whose end was taken back, and teaches it again', async () => {
  lesson.answer('tutor', preview, part, rest, preview, rest, preview, part);
  for (const answer of ['开始', '继续', '继续', '继续', '继续', '继续', '继续']) await send(answer);
  const { id, messages } = lesson.session();
  expect(places(messages.filter(({ role }) => role === 'assistant'))).toEqual([0, 0, '0✓', 1, '1✓', 2, 2]);

  // The cuts go from the end to the start, each on what the one before has left. Index 14 is past
  // the 14 messages and changes nothing. Index 9 takes away the end of step 1, so the class
  // returns to 1; index 6 still keeps the end of step 0 at place 5, and index 5 removes it.
  for (const [index, step] of [
    [14, 2],
    [13, 2],
    [9, 1],
    [6, 1],
    [5, 0],
    [0, 0],
  ] as const) {
    recallMessages(id, null, index);
    const { current_step_index, messages: kept } = lesson.session();
    expect([current_step_index, kept]).toEqual([step, messages.slice(0, index)]);
  }
  lesson.answer('tutor', rest);
  await send('继续');
  expect(lesson.session().current_step_index).toBe(1);
});

test('a class that was ended goes on when its end is taken back', async () => {
  lesson.answer('tutor', { action: 'complete_session', reply: '下课。' });
  await send('下课');
  // Keeps the learner's 下课 at place 0 and takes back the tutor's closing words.
  recallMessages(lesson.session().id, null, 1);
  expect(lesson.session()).toMatchObject({ status: 'active', completed_at: null, messages: [{}] });
});

test('the tutor reads the cards that are left of what was taken back, and makes no second ones', async () => {
  const slides = [{ title: '页', body: '叶绿素吸收光。', steps: [{ say: '先讲叶绿素。' }] }];
  const card = { type: 'create', title: '叶绿素', parent_id: lesson.rootId, slides };
  lesson.answer('tutor', { ...part, node_proposals: [card] }, part, preview, part);
  const { appliedNodeChanges } = await send('继续');
  recallMessages(lesson.session().id, null, 0);
  // Whoever comes back to a class without a word is greeted, and has decided nothing yet.
  await startSession(lesson.session().id);
  await send('继续');
  await send('换个说法讲');
  // The message before the learner's newest one carries the material. Recalling deletes no card
  // from the map, so the tutor has to learn that this one exists and that its explanation was
  // taken back.
  const material = lesson.asked('tutor').at(-1)!.at(-2)!.content;
  expect(material).toContain('先讲叶绿素。');
  expect(material).toContain(`学习者撤回了你讲 #${appliedNodeChanges[0]!.nodeId} 的那几句`);
});
