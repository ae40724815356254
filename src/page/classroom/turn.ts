/**
 * A turn of a class as the learner's side sees it: what lies ready to be sent, what is on its way to the tutor, and what
 * has been said. `next` is the whole story; nothing here waits or calls.
 *
 *   resting ──sent──▶ held ──ready──▶ asked ──answered──▶ resting
 *
 * While a turn is held the classmate may still speak. Taken back, failed or left behind, its words return to the text box.
 */
import { renderQuizTranscript } from '../../shared/quiz.ts';
import type { QuizPick, SessionMessage, TeachMode, TurnResult } from '../../shared/records/learning.ts';
import { openQuizIndex, unaskedDoubts } from './messages.ts';

export interface Talk {
  /** As the host has them, to the last: a message's place is its name. */
  messages: readonly SessionMessage[];
  draft: string;
  /** From the source, to be asked about. */
  quote: string;
  /** The classmate's questions that the learner asks too, by place. */
  doubts: ReadonlySet<number>;
  /** What is ticked in the open quiz, by card. */
  picks: Readonly<Record<number, string>>;
  teachMode: TeachMode;
  turn: Turn | null;
  /** One sentence on what has just happened. */
  hint: string;
}

export interface Turn {
  id: number;
  stage: 'held' | 'asked';
  said: Said;
  /** How much had been said when the tutor was asked. */
  from: number;
}

export interface Said {
  answer: string;
  doubts: number[];
  teachMode: TeachMode;
  /** The quiz that is handed in, by its place. */
  paper: number | null;
  picks: QuizPick[];
}

export type TalkEvent =
  | { type: 'sent'; turn: number; spoken?: string }
  /** The classmate has spoken, and the conversation is up to date. */
  | { type: 'ready'; turn: number }
  | { type: 'answered'; turn: number; result: TurnResult }
  /** The conversation has been read again since. */
  | { type: 'failed'; turn: number; reason: string }
  | { type: 'cancelled' }
  /** The learner has gone, or come to another class. */
  | { type: 'left' }
  | { type: 'read'; messages: Talk['messages'] };

export const NOTHING_SAID: Talk = {
  messages: [],
  draft: '',
  quote: '',
  doubts: new Set(),
  picks: {},
  teachMode: 'explain',
  turn: null,
  hint: '',
};

export function next(talk: Talk, event: TalkEvent): Talk {
  const { turn } = talk;
  // What a turn that was given up still brings changes nothing.
  if ('turn' in event && event.type !== 'sent' && event.turn !== turn?.id) return talk;
  switch (event.type) {
    case 'sent':
      return send(talk, event);
    case 'ready':
      return ask(talk, turn!);
    case 'answered':
      return hear(talk, turn!, event.result);
    case 'failed':
      return takeInFailure(talk, turn!, event.reason);
    case 'cancelled':
      if (!turn) return talk;
      return {
        ...takeBack(talk, turn),
        hint: '不等这一回合了。要说的话已放回输入框，再点一次发送就重新问。',
      };
    case 'left': {
      const { draft, quote, teachMode } = turn?.stage === 'held' ? takeBack(talk, turn) : talk;
      return { ...NOTHING_SAID, draft, quote, teachMode };
    }
    case 'read':
      return withMessages(talk, event.messages);
  }
}

/** Messages that are the same stay the same objects, and are not drawn again. */
function withMessages(talk: Talk, messages: Talk['messages']): Talk {
  const isKept = (message: SessionMessage, index: number) =>
    JSON.stringify(message) === JSON.stringify(talk.messages[index]);
  return {
    ...talk,
    messages: messages.map((message, index) => (isKept(message, index) ? talk.messages[index]! : message)),
  };
}

// What is sent

function send(talk: Talk, { turn: id, spoken }: TalkEvent & { type: 'sent' }): Talk {
  const said = spoken === undefined ? wordsOf(talk) : spokenWords(talk, spoken);
  if (talk.turn || !hasWords(said)) return talk;
  const turn: Turn = { id, stage: 'held', said, from: talk.messages.length };
  const draft = spoken === undefined ? '' : talk.draft;
  return { ...talk, draft, quote: '', doubts: new Set(), turn, hint: '' };
}

/** In a call nobody sees what the send button would take along: no blank paper goes with it. */
function spokenWords(talk: Talk, spoken: string): Said {
  const said = wordsOf({ ...talk, draft: spoken });
  return said.picks.length > 0 ? said : { ...said, paper: null };
}

function ask(talk: Talk, turn: Turn): Talk {
  const { messages } = talk;
  const { paper, doubts } = turn.said;
  const askable = unaskedDoubts(messages);
  const said = {
    ...turn.said,
    // A quiz that the learner has not seen yet is not handed in for him.
    paper: paper === openQuizIndex(messages) ? paper : null,
    doubts: doubts.filter((index) => askable.includes(index)),
  };
  return { ...talk, turn: hasWords(said) ? { ...turn, said, stage: 'asked', from: messages.length } : null };
}

function wordsOf({ messages, draft, quote, doubts, picks, teachMode }: Talk): Said {
  const quoted = quote ? quote.replace(/^/gm, '> ') : '';
  const paper = openQuizIndex(messages);
  return {
    answer: [quoted, draft.trim()].filter(Boolean).join('\n\n'),
    doubts: [...doubts].toSorted((a, b) => a - b),
    teachMode,
    paper: paper < 0 ? null : paper,
    picks: paper < 0 ? [] : pickedAnswers(messages[paper]!, picks),
  };
}

const hasWords = ({ answer, doubts, paper }: Said) => answer !== '' || doubts.length > 0 || paper !== null;

export const canSend = (talk: Talk) => hasWords(wordsOf(talk));

function pickedAnswers({ quiz }: SessionMessage, picks: Talk['picks']): QuizPick[] {
  return quiz!.questions.flatMap(({ card_id }) => {
    const picked = picks[card_id];
    return picked?.trim() ? { card_id, picked } : [];
  });
}

/** What the send button would take along besides the text. */
export function sendNote(talk: Talk): string {
  const { doubts, paper, picks } = wordsOf(talk);
  const parts = doubts.length > 0 ? [`带上 ${doubts.length} 条疑问`] : [];
  if (paper !== null) {
    const total = talk.messages[paper]!.quiz!.questions.length;
    parts.push(picks.length > 0 ? `交卷 ${picks.length}/${total}` : `交白卷（共 ${total} 题）`);
  }
  return parts.length > 0 ? `点发送：${parts.join(' · ')}` : '';
}

// What comes of it

function hear(talk: Talk, turn: Turn, { reply, quiz, answers }: TurnResult): Talk {
  const { from, said } = turn;
  const before = talk.messages.slice(0, from).map((message, index) => {
    if (index === said.paper) return handedIn(message, answers ?? []);
    return reply && said.doubts.includes(index) ? { ...message, asked: true, step: reply.step } : message;
  });
  const rest = { ...talk, turn: null, picks: {} };
  // A quiz whose cards are all gone is not talked about: what was written beside it is still to be said.
  if (!reply) return { ...takeBack(rest, turn), messages: before };
  const words = said.answer ? [{ role: 'user' as const, content: said.answer, step: reply.step }] : [];
  return { ...rest, messages: [...before, ...words, reply, ...(quiz ? [quiz] : [])] };
}

function handedIn(message: SessionMessage, answers: TurnResult['answers'] & {}): SessionMessage {
  const isAnswered = ({ card_id }: QuizPick | { card_id: number }) =>
    answers.some((answer) => answer.card_id === card_id);
  const questions = message.quiz!.questions.filter(isAnswered);
  return { ...message, content: renderQuizTranscript(questions, answers), quiz: { questions, answers } };
}

function takeInFailure(talk: Talk, turn: Turn, reason: string): Talk {
  const { answer, paper } = turn.said;
  const since = talk.messages.slice(turn.from);
  // Only the way back was broken, as on a phone that was put away.
  const hasLanded = since.some(
    ({ role, content }) => role === (answer ? 'user' : 'assistant') && (!answer || content === answer),
  );
  if (hasLanded) return { ...talk, turn: null, picks: {} };
  const isMarked = paper !== null && talk.messages[paper]?.quiz?.answers;
  const failure = isMarked
    ? '卷子已经交上了，老师的讲评没接上；发一句话，老师就接着讲。'
    : paper === null
      ? '老师这一回合没接上。要说的话已放回输入框，再点一次发送就重试。'
      : '交卷没成功，再点一次发送。';
  return { ...takeBack(talk, turn), hint: failure + (reason && `原因：${reason}`) };
}

function takeBack(talk: Talk, { said }: Turn): Talk {
  const draft = [said.answer, talk.draft].filter(Boolean).join('\n');
  return { ...talk, turn: null, draft, doubts: new Set(said.doubts) };
}
