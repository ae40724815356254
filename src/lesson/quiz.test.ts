/*
 * Runs whole turns of a class with prepared answers for the tutor and the examiner, then checks
 * the quiz that closes a turn and the paper that the learner hands in. Answers are queued before
 * the turn that uses them, and what the examiner was asked is read back from its recorded
 * requests. The tests share one class variable, which is opened afresh before each test and closed
 * after it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { listDue } from '../db/cards/reviewCards.ts';
import { getDatabase } from '../db/index.ts';
import { eventually } from '../shared/eventually.fixture.ts';
import { type Class, openClass } from './class.fixture.ts';
import { sendMessage } from './controller.ts';
import { answerQuiz } from './paper.ts';
import { recallMessages } from './recallMessages.ts';

let lesson: Class;
beforeEach(async () => {
  lesson = await openClass();
});
afterEach(() => lesson.close());

const done = { action: 'explain', reply: '讲完。', correctness: 'correct', step_completed: true };
/**
 * With an empty say the slides key is left out altogether, because spreading an empty string adds
 * nothing. That gives a card with a summary at most.
 */
const node = (title: string, content = '', say = '') => ({
  type: 'create',
  title,
  content,
  parent_id: lesson.rootId,
  ...(say && { slides: [{ title, steps: [{ say }] }] }),
});
const question = (front: string) => ({
  front,
  back: '因为甲。',
  node_title: '细节',
  question_type: 'single_choice',
  options: ['甲', '乙'],
  correct_answer: '甲',
  importance: 2,
});
const flashcards = (...fronts: string[]) => ({ flashcards: fronts.map(question) });
/**
 * Reads the last message of the examiner's latest request, so it has to be called before a later
 * turn asks the examiner again.
 */
const payload = () => JSON.parse(lesson.asked('examiner').at(-1)!.at(-1)!.content);
const titles = (nodes: { title: string }[]) => nodes.map(({ title }) => title);
const send = (answer = '继续') => sendMessage(lesson.session().id, { answer });

test('a finished step is asked about as far as it was taught, and so are the cards of its last turn', async () => {
  lesson.answer('examiner', flashcards('水从哪里来？'));
  // This turn finishes no step and its card is blank, so askable returns nothing and the examiner
  // isn't asked. The one queued answer is left for the next turn.
  const begun = { ...done, reply: '讲一半。', step_completed: false, node_proposals: [node('先前的')] };
  lesson.answer('tutor', begun, { ...done, node_proposals: [node('细节', '摘要'), node('空')] });
  await send();
  const { quiz } = await send();
  expect(payload()).toMatchObject({ step: { n: 1 }, taught: '讲一半。\n\n讲完。', existing_cards: [] });
  // The cards of the finishing turn come first, then 先前的 from the earlier turn of the same step. 空
  // may be given a question, but having nothing to say it isn't among those that must get one.
  expect([titles(payload().nodes), titles(payload().must_cover_nodes)]).toEqual([
    ['细节', '空', '先前的'],
    ['细节'],
  ]);
  expect(lesson.session().messages.at(-1)).toEqual(quiz);
  expect(quiz).toMatchObject({ action: 'quiz', step: 0, quiz: { questions: [{ front: '水从哪里来？' }] } });
  expect(quiz!.content).toBe(
    '【随堂测验共 1 题，学习者还没交卷】\n1. 水从哪里来？\n   选项：甲 ｜ 乙\n   作答：没答',
  );
});

// The examiner has two answers for three turns: a usable one, and a sentence without questions.
// The third turn must get by without asking it.
test('else the new cards are asked about; the class goes on when no question could be made', async () => {
  lesson.answer('examiner', flashcards('水从哪里来？'), '抱歉，出不了题。');
  lesson.answer(
    'tutor',
    {
      ...done,
      step_completed: false,
      node_proposals: [node('总括', '摘要'), node('新', '', '只说出口的话')],
    },
    done,
    {
      ...done,
      action: 'ask_reasoning',
    },
  );
  expect((await send()).quiz?.quiz?.questions).toHaveLength(1);
  // 总括 has just a summary of its own, so it is dropped as long as 新 has something spoken to ask
  // about.
  expect(payload().nodes).toMatchObject([{ title: '新', text: '### 新\n\n讲解：只说出口的话' }]);
  expect(await send()).not.toHaveProperty('quiz');
  await send();
  // The third turn has step_completed set, but its action is ask_reasoning and it makes no cards,
  // so the count stays at two.
  expect(lesson.asked('examiner')).toHaveLength(2);
});

test('a turn that is taken back gets no quiz any more', async () => {
  lesson.answer('tutor', done);
  // The promise below runs its function at once, so this empty one is replaced before the turn
  // begins.
  let takeBack = () => {};
  lesson.answer(
    'examiner',
    new Promise((resolve) => {
      takeBack = () => {
        recallMessages(lesson.session().id, null, 0);
        resolve(flashcards('一'));
      };
    }),
  );
  const turn = send();
  // The examiner is asked after the tutor's reply is stored. Recalling earlier could find no
  // message at index 0, and recallMessages would then change nothing.
  await eventually(() => expect(lesson.asked('examiner')).toHaveLength(1));
  takeBack();
  expect((await turn).quiz).toBeUndefined();
  expect(lesson.session().messages).toEqual([]);
});

test('a paper is scored and reviewed once, what was wrong or left blank comes back later, and the class stays where it is', async () => {
  lesson.answer('examiner', flashcards('一', '二', '三', '四'));
  const taught = { ...done, node_proposals: [node('细节', '摘要')] };
  lesson.answer('tutor', taught, { action: 'complete_session', reply: '看第二题。' });
  const { quiz } = await send();
  const [one, two, three, four] = quiz!.quiz!.questions.map(({ card_id }) => card_id);
  // A question whose card is gone drops out of the paper: four were asked, three are scored.
  getDatabase().prepare('DELETE FROM flashcards WHERE id = ?').run(four);
  const { id } = lesson.session();
  // The quiz is the last message of the turn, and answerQuiz finds the paper by this place.
  const index = lesson.session().messages.length - 1;
  const picks = [
    { card_id: one!, picked: ' 甲 ' },
    { card_id: two!, picked: '乙' },
  ];
  // Card three gets no pick at all, which has to count as left blank. The spaces around the first
  // pick must not make it wrong.
  const { answers, reply } = await answerQuiz(id, index, picks, { answer: '第二题不懂' });

  expect(answers!.map(({ picked, correct }) => [picked, correct])).toEqual([
    ['甲', true],
    ['乙', false],
    ['', false],
  ]);
  // A blank answer is no review, so card three keeps its last_review untouched while one and two
  // are graded.
  const graded = getDatabase().prepare('SELECT id FROM flashcards WHERE last_review > 0 ORDER BY id');
  expect(graded.pluck().all()).toEqual([one, two]);
  expect(listDue(9, { includeNotDue: true }).map(({ id }) => id)).toEqual([three, two]);
  // The reply belongs to step 0, which the quiz was about, though the class has already moved on
  // to step 1. The tutor's complete_session must not end the class here either.
  expect(reply).toMatchObject({ content: '看第二题。', step: 0 });
  const { messages, status, current_step_index } = lesson.session();
  expect([status, current_step_index]).toEqual(['active', 1]);
  expect(messages[index]!.content).toMatch(
    /^【随堂测验共 3 题：答对 1 题，答错 1 题，没答 1 题】\n1\. 一\n.*\n {3}作答：甲（答对）\n2\. 二\n.*\n {3}作答：乙（答错，正确的是：甲）\n/,
  );
  expect(messages.slice(index + 1).map(({ content }) => content)).toEqual(['第二题不懂', '看第二题。']);
  // The tutor sees the scored paper as a message of its own, right before the learner's question.
  const review = lesson.asked('tutor').at(-1)!;
  expect(review.at(-1)!.content).toMatch(/^【用户最新回答】\n第二题不懂\n\n【本回合任务】/);
  expect(review.at(-2)!.content).toMatch(/^\[随堂测验\]\n【随堂测验共 3 题/);

  lesson.answer('tutor', done);
  await send();
  // The next finished step gets the earlier questions along. Just 二 is marked as answered wrong; 三
  // was left blank and isn't.
  const known = payload().existing_cards as { front: string; answered_wrong?: boolean }[];
  expect(known.flatMap(({ front, answered_wrong }) => (answered_wrong ? front : []))).toEqual(['二']);
  // Its card goes along, for the question that asks it again.
  expect(titles(payload().nodes)).toEqual(['细节']);

  // The same picks are refused a second time, so no card is graded twice. Index 0 holds the
  // learner's own message, not a quiz.
  await expect(answerQuiz(id, index, picks, { answer: '' })).rejects.toThrow('这份测验已经交过了');
  await expect(answerQuiz(id, 0, picks, { answer: '' })).rejects.toThrow('这条消息不是一份随堂测验');
});
