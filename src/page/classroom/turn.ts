/**
 * A turn of a class as the learner's side sees it: what lies ready to be sent, what is on its way to the tutor, and what
 * has been said. `next` is the whole story; nothing here waits or calls.
 *
 *   resting ──sent──▶ held ──ready──▶ asked ──answered──▶ resting
 *                                       └──settled──▶ kept ──┘
 *
 * While a turn is held the classmate may still speak. Whether it is answered is read from the class itself. Once the call
 * that has brought it to the host is over, or when the page has come to it later, the class has the last word: a turn that
 * is neither answered nor thought about there returns to the text box.
 */
import { typedText } from '../../shared/looseValues.ts';
import type {
  LearningSession,
  QuizPick,
  SessionMessage,
  TeachMode,
  UnansweredTurn,
} from '../../shared/records/learning.ts';
import { blankPaper, GO_ON, isOpenQuiz, isTeacherTurn, unaskedDoubts, waitsToGoOn } from './messages.ts';

export interface Talk {
  /** As the host has them, to the last: a message's place is its name. */
  messages: readonly SessionMessage[];
  draft: string;
  /** From the source, to be asked about. */
  quote: string;
  /** The classmate's questions that the learner asks too, by place. */
  doubts: readonly number[];
  /** What is ticked in open quizzes, by card. */
  picks: Readonly<Record<number, string>>;
  teachMode: TeachMode;
  turn: Turn | null;
  /** The turn that has been answered while its call goes on: the tutor may be writing a quiz. */
  examining: string | null;
  /** The quizzes that the learner has had before him: an empty press hands in no other. */
  noticed: readonly SessionMessage[];
  /** He has pressed before he could notice this one, and is brought there. */
  overlooked: { paper: number } | null;
  /** He speaks: there is no text box that could take words back. */
  isInCall: boolean;
  /** One sentence on what has just happened. */
  hint: string;
  /** Why the tutor hasn't answered. Other hints give way to it, until it has been read. */
  failure: string;
}

/** All of it that would be lost with the page. */
export type Written = Pick<Talk, 'draft' | 'quote' | 'doubts' | 'picks' | 'teachMode' | 'turn'>;

export interface Turn {
  id: string;
  stage: 'held' | 'asked' | 'kept';
  said: Said;
  /** How much had been said when the tutor was asked. */
  from: number;
  /** Why the call has failed, if it has. */
  failure?: string;
}

export interface Said extends Omit<UnansweredTurn, 'id' | 'failure'> {
  picks: QuizPick[];
}

type Class = Pick<LearningSession, 'messages' | 'unanswered'>;

export type TalkEvent =
  /** The learner comes to a class, or back to it. */
  | { type: 'entered'; messages: Talk['messages']; written: Written | null }
  | { type: 'left' }
  /** The class has been read again. */
  | { type: 'read'; held: Class }
  | { type: 'sent'; turn: string; spoken?: string }
  /** The classmate has spoken. */
  | { type: 'ready'; turn: string }
  /** The call is over. The class tells what has come of it. */
  | { type: 'settled'; turn: string; failure?: string }
  | { type: 'cancelled' };

export const NOTHING_SAID: Talk = {
  messages: [],
  draft: '',
  quote: '',
  doubts: [],
  picks: {},
  teachMode: 'explain',
  turn: null,
  examining: null,
  noticed: [],
  overlooked: null,
  isInCall: false,
  hint: '',
  failure: '',
};

export function next(talk: Talk, event: TalkEvent): Talk {
  const { turn } = talk;
  // What a turn that was given up still brings changes nothing.
  if ('turn' in event && event.type !== 'sent' && event.turn !== turn?.id) {
    return event.turn === talk.examining ? { ...talk, examining: null } : talk;
  }
  switch (event.type) {
    case 'entered':
      return enter(talk, event.messages, event.written);
    case 'left':
      return { ...NOTHING_SAID, teachMode: talk.teachMode };
    case 'read':
      return read(withMessages(talk, event.held.messages), event.held);
    case 'sent':
      return send(talk, event);
    case 'ready':
      return ask(talk, turn!);
    case 'settled':
      return { ...talk, turn: { ...turn!, stage: 'kept', failure: event.failure } };
    case 'cancelled':
      if (!turn) return talk;
      return {
        ...takeBack(talk, turn),
        hint: talk.isInCall
          ? '不等这一回合了，要说的话请再说一遍。'
          : '不等这一回合了。要说的话已放回输入框，再点一次发送就重新问。',
      };
  }
}

function enter({ teachMode }: Talk, messages: Talk['messages'], written: Written | null): Talk {
  const turn: Turn | null = written?.turn ? { ...written.turn, stage: 'kept' } : null;
  return { ...NOTHING_SAID, teachMode, ...written, turn, messages };
}

// What is sent

function send(talk: Talk, { turn: id, spoken }: TalkEvent & { type: 'sent' }): Talk {
  const said = wordsOf(spoken === undefined ? talk : { ...talk, draft: spoken });
  if (talk.turn || !hasWords(said)) return talk;
  // Until a moment ago the same press has taken the class on.
  const { paper, picks } = said;
  if (paper !== null && picks.length === 0 && !isNoticed(talk, paper))
    return { ...talk, overlooked: { paper } };
  const turn: Turn = { id, stage: 'held', said, from: talk.messages.length };
  const draft = spoken === undefined ? '' : talk.draft;
  return { ...talk, draft, quote: '', doubts: [], turn, examining: null, hint: '', failure: '' };
}

function ask(talk: Talk, turn: Turn): Talk {
  const askable = unaskedDoubts(talk.messages);
  const { doubts, paper } = turn.said;
  const isStillOpen = paper !== null && isOpenQuiz(talk.messages[paper]!);
  const said = {
    ...turn.said,
    doubts: doubts.filter((index) => askable.includes(index)),
    paper: isStillOpen ? paper : null,
  };
  const from = talk.messages.length;
  return { ...talk, turn: hasWords(said) ? { ...turn, said, stage: 'asked', from } : null };
}

function wordsOf(talk: Talk): Said {
  const { draft, quote, doubts, teachMode } = talk;
  const quoted = quote ? quote.replace(/^/gm, '> ') : '';
  const answer = [quoted, typedText(draft)].filter(Boolean).join('\n\n');
  const ticked = talk.messages.findLastIndex((message) => picksIn(message, talk.picks).length > 0);
  const paper = ticked >= 0 ? ticked : blankPaper(talk.messages);
  const isEmpty = answer === '' && doubts.length === 0 && paper === null;
  const isAsking = answer !== '' || (doubts.length > 0 && paper !== null && !isNoticed(talk, paper));
  return {
    answer: isEmpty && !talk.isInCall && !talk.examining && waitsToGoOn(talk.messages) ? GO_ON : answer,
    doubts: doubts.toSorted((a, b) => a - b),
    teachMode,
    // Whoever asks something in the middle of a quiz hands in no blank paper with it.
    paper: ticked < 0 && isAsking ? null : paper,
    picks: ticked < 0 ? [] : picksIn(talk.messages[ticked]!, talk.picks),
  };
}

const isNoticed = ({ messages, noticed }: Talk, paper: number) => noticed.includes(messages[paper]!);

const hasWords = ({ answer, doubts, paper }: Said) => answer !== '' || doubts.length > 0 || paper !== null;

export const canSend = (talk: Talk) => hasWords(wordsOf(talk));

/** The quiz that the send button would hand in now, by its place. */
export const paperToSend = (talk: Talk) => wordsOf(talk).paper;

function picksIn(message: SessionMessage, picks: Talk['picks']): QuizPick[] {
  if (!isOpenQuiz(message)) return [];
  return message.quiz!.questions.flatMap(({ card_id }) => {
    const picked = picks[card_id];
    return picked?.trim() ? { card_id, picked } : [];
  });
}

/** Without those of quizzes that were handed in. */
function openPicks({ messages, picks }: Talk): Talk['picks'] {
  const open = messages.flatMap((message) => picksIn(message, picks));
  return Object.fromEntries(open.map(({ card_id, picked }) => [card_id, picked]));
}

/** What the send button would take along besides the text, or leave where it is. */
export function sendNote(talk: Talk): string {
  const { doubts, paper, picks } = wordsOf(talk);
  const parts = doubts.length > 0 ? [`带上 ${doubts.length} 条疑问`] : [];
  if (paper !== null) {
    const total = talk.messages[paper]!.quiz!.questions.length;
    parts.push(picks.length > 0 ? `交卷 ${picks.length}/${total}` : `交白卷（共 ${total} 题）`);
  } else if (blankPaper(talk.messages) !== null) {
    parts.push('只发这句话，卷子先留着');
  }
  return parts.length > 0 ? `点发送：${parts.join(' · ')}` : '';
}

// What comes of it

/** Messages that are the same stay the same objects, and are not drawn again. */
function withMessages(talk: Talk, messages: Talk['messages']): Talk {
  const isKept = (message: SessionMessage, index: number) =>
    JSON.stringify(message) === JSON.stringify(talk.messages[index]);
  // What lies in the box here may have been said on another device, or by a turn that was given up.
  const heard = messages.slice(talk.messages.length).filter(({ role }) => role === 'user');
  return {
    ...heard.reduce((before, { content }) => withoutWords(before, content), talk),
    messages: messages.map((message, index) => (isKept(message, index) ? talk.messages[index]! : message)),
  };
}

function withoutWords(talk: Talk, said: string): Talk {
  const isHere = said !== '' && `${talk.draft}\n`.startsWith(`${said}\n`);
  return isHere ? { ...talk, draft: talk.draft.slice(said.length + 1), hint: '', failure: '' } : talk;
}

function read(talk: Talk, { unanswered }: Class): Talk {
  const { turn } = talk;
  if (turn?.stage === 'held') return talk;
  if (!turn) return unanswered ? follow(talk, unanswered) : talk;
  const own = unanswered?.id === turn.id ? unanswered : null;
  if (own?.failure === null) return { ...talk, turn: { ...turn, failure: undefined } };
  if (!own && isAnswered(talk, turn)) {
    const examining = turn.stage === 'asked' ? turn.id : null;
    return { ...talk, turn: null, examining, picks: openPicks(talk) };
  }
  // The host may not have heard of it yet.
  if (!own && turn.stage === 'asked') return talk;
  return takeInFailure(talk, turn, own?.failure || turn.failure || '');
}

/** Somebody waits for an answer: on another device, or here before the page was loaded again. */
function follow(talk: Talk, { id, failure, ...words }: UnansweredTurn): Talk {
  const turn: Turn = { id, stage: 'kept', said: { ...words, picks: [] }, from: talk.messages.length };
  const rest = withoutWords(talk, words.answer);
  return failure === null ? { ...rest, turn } : takeInFailure(rest, turn, failure);
}

function isAnswered({ messages }: Talk, { from, said }: Turn): boolean {
  const since = messages.slice(from);
  return said.answer ? since.some(({ content }) => content === said.answer) : since.some(isTeacherTurn);
}

function takeInFailure(talk: Talk, turn: Turn, reason: string): Talk {
  const { paper } = turn.said;
  const isMarked = paper !== null && talk.messages[paper]?.quiz?.answers;
  const trouble = talk.isInCall
    ? '这一句没送到，请再说一遍。'
    : isMarked
      ? '卷子已经交上了，老师的讲评没接上；发一句话，老师就接着讲。'
      : paper === null
        ? '老师这一回合没接上。要说的话已放回输入框，再点一次发送就重试。'
        : '交卷没成功，再点一次发送。';
  const failure = trouble + (reason && `原因：${reason}`);
  return { ...takeBack(talk, turn), hint: failure, failure };
}

function takeBack(talk: Talk, { said }: Turn): Talk {
  if (talk.isInCall) return { ...talk, turn: null };
  const draft = [said.answer, talk.draft].filter(Boolean).join('\n');
  return { ...talk, turn: null, draft, doubts: said.doubts };
}

/** The tutor's answer to a turn, once it has come. */
export function answerTo({ messages }: Talk, { from }: Turn): SessionMessage | null {
  return messages.slice(from).find(isTeacherTurn) ?? null;
}
