import { afterEach, beforeEach, expect, test } from 'vitest';
import { endTurn } from '../db/sessions.ts';
import { failUnanswered } from '../db/unanswered.ts';
import { eventually } from '../shared/eventually.fixture.ts';
import { type Class, openClass } from './class.fixture.ts';
import { sendMessage } from './controller.ts';
import { keepUntilAnswered } from './unanswered.ts';

let lesson: Class;
beforeEach(async () => {
  lesson = await openClass();
});
afterEach(() => lesson.close());

const say = (turnId: string, answer: string) => {
  const { id } = lesson.session();
  return keepUntilAnswered({ session_id: id, turn_id: turnId, answer }, () =>
    sendMessage(id, { answer, turnId }),
  );
};

/** He goes on writing until he is let. */
function holdExaminer(): () => void {
  let finish = () => {};
  const written = new Promise((resolve) => {
    finish = () => resolve({ flashcards: [] });
  });
  lesson.answer('examiner', written);
  return finish;
}

test('words are kept until their answer is stored, which a quiz does not hold up', async () => {
  lesson.answer('tutor', { action: 'explain', reply: '讲完了。', correctness: 'correct' });
  const letExaminer = holdExaminer();
  const turn = say('a', '懂了');
  expect(lesson.session().unanswered).toMatchObject({ id: 'a', answer: '懂了', failure: null });
  await eventually(() => expect(lesson.asked('examiner')).toHaveLength(1));
  expect(lesson.session()).toMatchObject({ unanswered: null, messages: [{ content: '懂了' }, {}] });
  letExaminer();
  await turn;
});

test('the same words from two devices get one answer, and another one when they are said again after it', async () => {
  lesson.answer('tutor', { action: 'explain', reply: '讲完了。', correctness: 'correct' });
  const letExaminer = holdExaminer();
  const turns = [say('a', '继续'), say('b', '继续')];
  await eventually(() => expect(lesson.asked('examiner')).toHaveLength(1));
  expect(lesson.asked('tutor')).toHaveLength(1);

  // The quiz on the first answer is still being written.
  const next = say('c', '继续');
  await eventually(() => expect(lesson.asked('tutor')).toHaveLength(2));
  letExaminer();
  const [one, other] = await Promise.all(turns);
  expect(other).toBe(one);
  expect(await next).not.toBe(one);
  expect(lesson.session().messages).toHaveLength(4);
});

test('words without an answer stay with the reason until a page has them back', async () => {
  lesson.answer('tutor', { reply: ' ' });
  await expect(say('a', '懂了')).rejects.toThrow();
  expect(lesson.session()).toMatchObject({ unanswered: { answer: '懂了', failure: /./ }, messages: [] });
  endTurn(lesson.session().id, 'a');
  expect(lesson.session().unanswered).toBeNull();

  // The learner didn't wait for the first one.
  const turns = [say('b', '一'), say('c', '二')];
  await expect(turns[0]).rejects.toThrow();
  await expect(turns[1]).rejects.toThrow();
  expect(lesson.session().unanswered).toMatchObject({ id: 'c', answer: '二' });
});

test('an answer takes its own words away, and not those that were said since', async () => {
  let letTutor = () => {};
  const second = new Promise<void>((resolve) => {
    letTutor = resolve;
  });
  const lecture = { action: 'explain', reply: '讲一段。' };
  lesson.answer(
    'tutor',
    lecture,
    second.then(() => lecture),
  );
  const turns = [say('a', '一'), say('b', '二')];
  await turns[0];
  expect(lesson.session().unanswered).toMatchObject({ id: 'b', answer: '二', failure: null });
  letTutor();
  await turns[1];
});

test('a host that ends meanwhile gives them back when it starts again', async () => {
  const turn = say('a', '懂了');
  failUnanswered('应用中断');
  expect(lesson.session().unanswered).toMatchObject({ answer: '懂了', failure: '应用中断' });
  await turn;
});
