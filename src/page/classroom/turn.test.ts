import { expect, it } from 'vitest';
import { LOST_LESSON, type SessionMessage, type UnansweredTurn } from '../../shared/records/learning.ts';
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
const otherQuiz: SessionMessage = { ...quiz, quiz: { questions: [question(8), question(9)] } };
const answers = [1, 2, 3].map((card_id) => ({ card_id, picked: '', expected: '对', correct: false }));
const markedQuiz: SessionMessage = { ...quiz, quiz: { ...quiz.quiz!, answers } };

const stop: SessionMessage = { ...tutor('这就是光反应。'), action: 'explain' };
const farewell: SessionMessage = { role: 'assistant', action: 'complete_session', content: '下次见。' };
const lesson = [tutor('叶子是绿的。'), doubt('为什么？'), doubt('一直都是？')];
const talk = (fields: Partial<Talk>): Talk => ({ ...NOTHING_SAID, messages: lesson, ...fields });
const after = (start: Partial<Talk>, ...events: TalkEvent[]) => events.reduce(next, talk(start));
const sent: TalkEvent = { type: 'sent', turn: 'a' };
const ready: TalkEvent = { type: 'ready', turn: 'a' };
const settled = (failure?: string): TalkEvent => ({ type: 'settled', turn: 'a', failure });
const read = (messages: SessionMessage[], unanswered: Partial<UnansweredTurn> | null = null): TalkEvent => ({
  type: 'read',
  held: { messages, unanswered: unanswered && { ...thinking, ...unanswered } },
});
const said = (content: string): SessionMessage => ({ role: 'user', content, step: 0 });
/** As the host keeps it. */
const thinking: UnansweredTurn = {
  id: 'a',
  answer: '乙',
  doubts: [],
  teachMode: 'explain',
  paper: null,
  failure: null,
};
const nextStep = { ...tutor('接下来解决一个问题。'), step: 1 };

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
    'a program with all its indents',
    { draft: '\n  if a:\n    b\n\n' },
    [sent],
    { turn: { said: { answer: '  if a:\n    b' } } },
  ],
  [
    'a quote, each line marked, and the words on it',
    { quote: '甲\n乙', draft: '为什么' },
    [sent],
    { quote: '', turn: { said: { answer: '> 甲\n> 乙\n\n为什么' } } },
  ],
  [
    'the word that takes the class on, when the tutor has stopped and the box is empty',
    { messages: [...lesson, stop] },
    [sent],
    { turn: { said: { answer: '继续' } } },
  ],
  [
    'that word in a class that was ended before its time and is taken up again',
    { messages: [...lesson, stop, farewell] },
    [sent],
    { turn: { said: { answer: '继续' } } },
  ],
  [
    'that word also when everything was taken back',
    { messages: [] },
    [sent],
    { turn: { said: { answer: '继续' } } },
  ],
  [
    'that word also when only the answer was taken back',
    { messages: [...lesson, said('继续')] },
    [sent],
    { turn: { said: { answer: '继续' } } },
  ],
  [
    'that word also when the class has lost its lesson, and no paper of that one',
    { messages: [tutor('你怎么看？'), quiz].map((message) => ({ ...message, step: LOST_LESSON })) },
    [sent],
    { turn: { said: { answer: '继续', paper: null } } },
  ],
  [
    'nothing where he has asked something',
    { messages: [{ ...stop, content: '想一想：**为什么是绿的？**' }] },
    [sent],
    { turn: null },
  ],
  [
    'nothing after the lesson was gone through as a whole',
    { messages: [{ ...stop, action: 'recap_segment' }, stop] },
    [sent],
    { turn: null },
  ],
  [
    'nothing after such a lesson has ended',
    { messages: [{ ...stop, action: 'recap_segment' }, farewell] },
    [sent],
    { turn: null },
  ],
  [
    'classmates’ questions alone, in their order',
    { doubts: [2, 1] },
    [sent, ready],
    { turn: { said: { answer: '', doubts: [1, 2] } } },
  ],
  [
    'no question that has been asked meanwhile',
    { doubts: [1] },
    [sent, read([lesson[0]!, { ...lesson[1]!, asked: true }]), ready],
    { turn: null },
  ],
  [
    'a quiz on which nothing is ticked, when there is nothing else to say',
    { messages: [tutor('完。'), quiz], noticed: [quiz] },
    [sent, ready],
    { turn: { said: { paper: 1, picks: [] } } },
  ],
  [
    'nothing while a quiz is being written, nor at once when it has come',
    { draft: '乙' },
    [sent, ready, read([...lesson, said('乙'), stop]), sent, read([...lesson, said('乙'), stop, quiz]), sent],
    { turn: null, overlooked: { paper: 5 } },
  ],
  [
    'the word that takes the class on, once there will be no quiz',
    { draft: '乙' },
    [sent, ready, read([...lesson, said('乙'), stop]), settled(), sent],
    { turn: { said: { answer: '继续' } } },
  ],
  [
    'that word also when the tutor has spoken since the quiz',
    { messages: [stop, quiz, said('第一题？'), stop] },
    [sent],
    { turn: { said: { answer: '继续', paper: null } } },
  ],
  [
    'classmates’ questions without a quiz that has just come',
    { messages: [...lesson, quiz], doubts: [1] },
    [sent],
    { turn: { said: { doubts: [1], paper: null } } },
  ],
  [
    'words in the middle of a quiz, which stays open',
    { messages: [tutor('完。'), quiz], draft: '先讲第一题' },
    [sent, ready],
    { turn: { said: { answer: '先讲第一题', paper: null } } },
  ],
  [
    'words with a quiz that is ticked, also when the class has gone on',
    { messages: [tutor('完。'), quiz, nextStep], draft: '难', picks: { 2: '对' } },
    [sent, ready],
    { turn: { said: { answer: '难', paper: 1, picks: [{ card_id: 2, picked: '对' }] } } },
  ],
  [
    'no blank paper that the class has left behind',
    { messages: [tutor('完。'), quiz, nextStep] },
    [sent],
    { turn: null },
  ],
  [
    'nor one below another that was handed in',
    { messages: [tutor('完。'), quiz, markedQuiz] },
    [sent],
    { turn: null },
  ],
  [
    'no quiz that has come while the words were held',
    { draft: '懂了' },
    [sent, read([...lesson, quiz]), ready],
    { turn: { stage: 'asked', from: 4, said: { paper: null } } },
  ],
  [
    'spoken words, and not what was typed',
    { draft: '半句' },
    [{ type: 'sent', turn: 'a', spoken: '等一下' }],
    { draft: '半句', turn: { said: { answer: '等一下' } } },
  ],

  [
    'nothing more while the last words are on their way',
    { draft: '甲' },
    [sent, { type: 'sent', turn: 'b', spoken: '乙' }],
    { turn: { id: 'a', said: { answer: '甲' } } },
  ],

  // What comes back
  [
    'the answer, while the call still goes on to make a quiz',
    { draft: '乙' },
    [sent, ready, read([...lesson, said('乙'), tutor('答。')])],
    { turn: null, draft: '', messages: [{}, {}, {}, said('乙'), tutor('答。')] },
  ],
  [
    'the marks at once, and the review after them',
    { messages: [quiz], picks: { 1: '错' } },
    [sent, ready, read([markedQuiz], { paper: 0 })],
    { turn: { id: 'a' }, messages: [{ quiz: { answers } }] },
  ],
  [
    'the review of a quiz, whose ticks are of no more use',
    { messages: [quiz], picks: { 1: '错' } },
    [sent, ready, read([markedQuiz, tutor('答。')])],
    { turn: null, picks: {} },
  ],
  [
    'nothing, as long as the host may not have heard of it',
    { draft: '乙' },
    [sent, ready, read(lesson)],
    { turn: { stage: 'asked' }, draft: '' },
  ],

  // What goes wrong
  [
    'a failure gives the words back',
    { quote: '甲', draft: '乙', doubts: [1] },
    [sent, ready, settled('没配置'), read(lesson)],
    { turn: null, draft: '> 甲\n\n乙', doubts: [1], hint: /^老师这一回合没接上.*原因：没配置$/ },
  ],
  [
    'a break of the line does not, while the tutor goes on',
    { draft: '乙' },
    [sent, ready, settled('断了'), read(lesson, {})],
    { turn: { stage: 'kept', failure: undefined }, draft: '', hint: '' },
  ],
  [
    'nor when his answer has come meanwhile',
    { draft: '乙' },
    [sent, ready, settled('断了'), read([...lesson, said('乙'), tutor('答。')])],
    { turn: null, draft: '', hint: '' },
  ],
  [
    'a voice call has no box for them',
    { isInCall: true, draft: '半句' },
    [{ type: 'sent', turn: 'a', spoken: '乙' }, ready, settled('断了'), read(lesson)],
    { turn: null, draft: '半句', hint: '这一句没送到，请再说一遍。原因：断了' },
  ],
  [
    'a quiz that was not taken in keeps its ticks',
    { messages: [quiz], picks: { 1: '对' } },
    [sent, ready, settled(), read([quiz])],
    { picks: { 1: '对' }, hint: '交卷没成功，再点一次发送。' },
  ],
  [
    'a quiz that was taken in says so, though nobody goes through it',
    { messages: [quiz], picks: { 1: '对' } },
    [sent, ready, read([markedQuiz], { paper: 0, failure: '' })],
    { hint: '卷子已经交上了，老师的讲评没接上；发一句话，老师就接着讲。' },
  ],
  [
    'a turn that was given up gives its words back at once, and leaves the next one alone',
    { draft: '甲' },
    [sent, ready, { type: 'cancelled' }, { type: 'sent', turn: 'b' }, settled('断了'), read(lesson)],
    { turn: { id: 'b', stage: 'held', said: { answer: '甲' } } },
  ],
  [
    'words that are answered after all leave the box',
    { draft: '甲' },
    [sent, ready, { type: 'cancelled' }, read([...lesson, said('甲'), tutor('答。')])],
    { turn: null, draft: '' },
  ],

  // Other pages, and this one when it comes back
  ['a turn of another device is waited for', {}, [read(lesson, {})], { turn: { said: { answer: '乙' } } }],
  [
    'and when it fails its words come here too',
    { draft: '半句' },
    [read(lesson, {}), read(lesson)],
    { turn: null, draft: '乙\n半句', hint: /^老师这一回合没接上/ },
  ],
  [
    'as those of one that nobody has seen fail',
    {},
    [read(lesson, { failure: '应用中断' })],
    { turn: null, draft: '乙', hint: /原因：应用中断$/ },
  ],
  [
    'what is sent from another device lies here no longer',
    { draft: '乙\n半句' },
    [read(lesson, {})],
    { draft: '半句' },
  ],
])('%s', (_, start, events, expected) => {
  const { hint, ...rest } = expected as { hint?: string | RegExp };
  const end = after(start, ...events);
  expect(end).toMatchObject(rest);
  if (hint !== undefined) expect(end.hint).toMatch(hint === '' ? /^$/ : hint);
});

it('forgets only the ticks of the quiz that was handed in', () => {
  const answered = read([otherQuiz, markedQuiz, tutor('答。')]);
  const start = { messages: [otherQuiz, quiz], picks: { 1: '错', 8: '对' } };
  expect(after(start, sent, ready, answered).picks).toEqual({ 8: '对' });
});

it('keeps the reason of a failure until the next words are sent', () => {
  const failed = after({ draft: '甲' }, sent, ready, read(lesson, { id: 'a', failure: '断了' }));
  expect(failed.failure).toMatch(/原因：断了$/);
  expect(next(failed, sent).failure).toBe('');
});

it('finds what was written before the page was loaded again, and waits for what was sent', () => {
  const written = after({ draft: '乙' }, sent, ready);
  const entered: TalkEvent = { type: 'entered', messages: lesson, written };
  expect(next(NOTHING_SAID, entered)).toMatchObject({ messages: lesson, turn: { id: 'a', stage: 'kept' } });
  expect(after({}, entered, read(lesson)).draft).toBe('乙');
  expect(after({}, entered, read([...lesson, said('乙'), tutor('答。')]))).toMatchObject({
    turn: null,
    draft: '',
  });
});

it.each([
  [{}, ''],
  [{ doubts: [1, 2] }, '点发送：带上 2 条疑问'],
  [{ messages: [tutor('完。'), quiz] }, '点发送：交白卷（共 3 题）'],
  [{ messages: [tutor('完。'), quiz], draft: '等等' }, '点发送：只发这句话，卷子先留着'],
  [{ messages: [tutor('完。'), quiz, nextStep], draft: '继续' }, ''],
  [
    { messages: [quiz, lesson[1]!], picks: { 1: '对', 9: '错' }, doubts: [1] },
    '点发送：带上 1 条疑问 · 交卷 1/3',
  ],
])('tells what goes along: %j', (start, note) => {
  expect(sendNote(talk(start))).toBe(note);
  expect(canSend(talk(start))).toBe(note !== '' || 'draft' in start);
});

it('keeps the messages that have not changed', () => {
  const { messages } = after({}, read([...structuredClone(lesson), quiz]));
  expect(messages[0]).toBe(lesson[0]);
  expect(messages).toHaveLength(4);
});
