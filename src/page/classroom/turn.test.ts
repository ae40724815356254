import { expect, it } from 'vitest';
import type { SessionMessage, TurnResult } from '../../shared/records/learning.ts';
import { canSend, NOTHING_SAID, next, sendNote, type Talk, type TalkEvent } from './turn.ts';

const tutor = (content: string): SessionMessage => ({ role: 'assistant', content, step: 0 });
const doubt = (content: string): SessionMessage => ({ role: 'buddy', content, asked: false, step: 0 });
const question = (card_id: number) => ({
  card_id,
  front: `第 ${card_id} 题`,
  question_type: 'true_false' as const,
  options: [],
  node_id: null,
});
const quiz: SessionMessage = {
  role: 'assistant',
  action: 'quiz',
  content: '',
  step: 0,
  quiz: { questions: [question(1), question(2), question(3)] },
};
const answers = [1, 2, 3].map((card_id) => ({ card_id, picked: '', expected: '对', correct: false }));
const markedQuiz: SessionMessage = { ...quiz, quiz: { ...quiz.quiz!, answers } };

const lesson = [tutor('叶子是绿的。'), doubt('为什么？'), doubt('一直都是？')];
const result = (fields: Partial<TurnResult> = {}) => ({ reply: tutor('答。'), ...fields }) as TurnResult;

const talk = (fields: Partial<Talk>): Talk => ({ ...NOTHING_SAID, messages: lesson, ...fields });
const after = (start: Partial<Talk>, ...events: TalkEvent[]) => events.reduce(next, talk(start));
const sent: TalkEvent = { type: 'sent', turn: 1 };
const ready: TalkEvent = { type: 'ready', turn: 1 };
const failed: TalkEvent = { type: 'failed', turn: 1, reason: '' };
const answered: TalkEvent = { type: 'answered', turn: 1, result: result() };
const read = (...messages: SessionMessage[]): TalkEvent => ({ type: 'read', messages });

it.each<[string, Partial<Talk>, TalkEvent[], object]>([
  // What is sent
  ['nothing', { draft: ' ' }, [sent], { turn: null }],
  [
    'words, held until the classmate has spoken',
    { draft: ' 懂了 ' },
    [sent],
    { draft: '', turn: { stage: 'held', said: { answer: '懂了', paper: null } } },
  ],
  [
    'a quote, each line marked, and the words on it',
    { quote: '甲\n乙', draft: '为什么' },
    [sent],
    { quote: '', turn: { said: { answer: '> 甲\n> 乙\n\n为什么' } } },
  ],
  [
    'classmates’ questions alone, in their order',
    { doubts: new Set([2, 1]) },
    [sent, ready],
    { turn: { stage: 'asked', said: { answer: '', doubts: [1, 2] } } },
  ],
  [
    'no question that has been asked meanwhile',
    { doubts: new Set([1]) },
    [sent, read(lesson[0]!, { ...lesson[1]!, asked: true }), ready],
    { turn: null },
  ],
  [
    'a quiz on which nothing is ticked',
    { messages: [quiz] },
    [sent, ready],
    { turn: { said: { paper: 0, picks: [] } } },
  ],
  [
    'no quiz that has come while the words were held',
    { draft: '懂了' },
    [sent, read(...lesson, quiz), ready],
    { turn: { stage: 'asked', from: 4, said: { paper: null } } },
  ],
  [
    'spoken words without a blank paper, and not what was typed',
    { messages: [quiz], draft: '半句' },
    [{ type: 'sent', turn: 1, spoken: '等一下' }],
    { draft: '半句', turn: { said: { answer: '等一下', paper: null } } },
  ],

  // What comes back
  [
    'the answer, after the words that it answers',
    { draft: '懂了', doubts: new Set([1]) },
    [sent, ready, answered],
    {
      turn: null,
      messages: [
        lesson[0],
        { ...lesson[1], asked: true },
        lesson[2],
        { role: 'user', content: '懂了', step: 0 },
        tutor('答。'),
      ],
    },
  ],
  [
    'the marks at once, and the review after them',
    { messages: [quiz], picks: { 1: '错' } },
    [sent, ready, read(markedQuiz), { type: 'answered', turn: 1, result: result({ answers }) }],
    { picks: {}, messages: [{ quiz: { answers } }, tutor('答。')] },
  ],
  [
    'no review of a quiz whose cards are gone: the words stay to be said',
    { messages: [quiz], draft: '难' },
    [
      sent,
      ready,
      { type: 'answered', turn: 1, result: { reply: null, answers: [] } as unknown as TurnResult },
    ],
    { draft: '难', messages: [{ content: '', quiz: { questions: [] } }] },
  ],

  // What goes wrong
  [
    'a failure gives the words back',
    { quote: '甲', draft: '乙', doubts: new Set([1]) },
    [sent, ready, failed],
    { turn: null, draft: '> 甲\n\n乙', doubts: new Set([1]), hint: /^老师这一回合没接上/ },
  ],
  [
    'an answer that was lost on the way is there all the same',
    { draft: '乙' },
    [sent, ready, read(...lesson, { role: 'user', content: '乙' }, tutor('答。')), failed],
    { turn: null, draft: '', hint: '' },
  ],
  [
    'a quiz that was not taken in keeps its ticks',
    { messages: [quiz], picks: { 1: '对' } },
    [sent, ready, failed],
    { picks: { 1: '对' }, hint: '交卷没成功，再点一次发送。' },
  ],
  [
    'a quiz that was taken in says so, though nobody goes through it',
    { messages: [quiz] },
    [sent, ready, read(markedQuiz), failed],
    { hint: '卷子已经交上了，老师的讲评没接上；发一句话，老师就接着讲。' },
  ],
  [
    'a turn that was given up changes nothing any more',
    { draft: '甲' },
    [sent, ready, { type: 'cancelled' }, answered],
    { turn: null, draft: '甲', messages: lesson, hint: /^不等这一回合了/ },
  ],
  [
    'nor does it touch the next one',
    { draft: '甲' },
    [sent, ready, { type: 'cancelled' }, { type: 'sent', turn: 2 }, answered, failed],
    { turn: { id: 2, stage: 'held' } },
  ],
  [
    'a class that is left gives back what nobody has heard',
    { draft: '甲', doubts: new Set([1]) },
    [sent, { type: 'left' }, ready],
    { turn: null, draft: '甲', doubts: new Set(), messages: [] },
  ],
  ['but not what the tutor has', { draft: '甲' }, [sent, ready, { type: 'left' }], { draft: '' }],
])('%s', (_, start, events, expected) => {
  const { hint, ...rest } = expected as { hint?: string | RegExp };
  const end = after(start, ...events);
  expect(end).toMatchObject(rest);
  if (hint !== undefined) expect(end.hint).toMatch(hint === '' ? /^$/ : hint);
});

it.each([
  [{}, ''],
  [{ doubts: new Set([1, 2]) }, '点发送：带上 2 条疑问'],
  [{ messages: [quiz] }, '点发送：交白卷（共 3 题）'],
  [
    { messages: [quiz, lesson[1]!], picks: { 1: '对', 9: '错' }, doubts: new Set([1]) },
    '点发送：带上 1 条疑问 · 交卷 1/3',
  ],
])('tells what goes along: %j', (start, note) => {
  expect(sendNote(talk(start))).toBe(note);
  expect(canSend(talk(start))).toBe(note !== '');
});

it('keeps the messages that have not changed', () => {
  const { messages } = after({}, read(...structuredClone(lesson), quiz));
  expect(messages[0]).toBe(lesson[0]);
  expect(messages).toHaveLength(4);
});
