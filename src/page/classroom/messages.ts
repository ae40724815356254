/** What the entries of a class are to the page. An entry's place in the conversation is its name. */
import type { PlaybackRequest } from '../../shared/playback/script.ts';
import {
  CLOSING_QUESTION,
  LOST_LESSON,
  OPENING_WORDS,
  type SessionMessage,
} from '../../shared/records/learning.ts';
import { looksLikeTurnJson } from '../../shared/turnJson.ts';

type Messages = readonly SessionMessage[];

/** By the learner or the tutor, on the lesson that the class has now. */
const isSaid = ({ role, quiz, step }: SessionMessage) => role !== 'buddy' && !quiz && step !== LOST_LESSON;
const isQuiz = ({ quiz }: SessionMessage) => Boolean(quiz?.questions.length);

/** A reply as the model wrote it, which the learner can have put into words. */
export function isRawTurn(message: SessionMessage): boolean {
  return message.role === 'assistant' && !isQuiz(message) && looksLikeTurnJson(message.content);
}

export function isTeacherTurn(message: SessionMessage): boolean {
  return message.role === 'assistant' && message.action !== 'quiz' && !isRawTurn(message);
}

export function isOpening(messages: Messages, index: number): boolean {
  const { role, content } = messages[index]!;
  return index === 0 && role === 'user' && content === OPENING_WORDS;
}

/** It waits for its answers. */
export const isOpenQuiz = (message: SessionMessage) => isQuiz(message) && !message.quiz!.answers?.length;

/** The place of the quiz that is handed in blank when nothing else is said: the class has not gone on since. */
export function blankPaper(messages: Messages): number | null {
  const last = messages.findLastIndex(({ role }) => role !== 'buddy');
  const isInFront = last >= 0 && messages[last]!.step === lastMessageStep(messages);
  return isInFront && isOpenQuiz(messages[last]!) ? last : null;
}

/** The tutor has gone through a quiz, and nothing was said since. */
export function isReviewOver(messages: Messages): boolean {
  const index = messages.findLastIndex(({ quiz }) => quiz?.answers);
  if (index < 0) return false;
  const since = messages.slice(Math.max(index + 1, messages[index]!.quiz!.handedInAt ?? 0));
  const said = since.filter(({ role }) => role !== 'buddy');
  return said.filter(isTeacherTurn).length === 1 && isTeacherTurn(said.at(-1)!);
}

/** The word that takes a class on. */
export const GO_ON = '继续';

const STOPS = new Set(['preview_segment', 'explain', 'show_source', 'propose_node', 'complete_session']);

const asks = (message: SessionMessage) => isTeacherTurn(message) && CLOSING_QUESTION.test(message.content);

/** The place of what the tutor has asked last, while nobody has answered; else -1. */
export function openQuestion(messages: Messages): number {
  const last = messages.findLastIndex(isSaid);
  return last >= 0 && asks(messages[last]!) ? last : -1;
}

/**
 * The tutor has stopped, or what he said last was taken back, and he needs no more than that word. When the lesson was gone
 * through as a whole, nothing comes.
 */
export function waitsToGoOn(messages: Messages): boolean {
  const now = lastMessageStep(messages);
  if (messages.some(({ action, step }) => action === 'recap_segment' && step === now)) return false;
  const last = messages.findLast(isSaid);
  if (last?.role !== 'assistant') return true;
  return isTeacherTurn(last) && STOPS.has(last.action ?? '') && !asks(last);
}

/** The classmates' questions that the learner can still ask aloud, by place. */
export function unaskedDoubts(messages: Messages): number[] {
  return messages.flatMap(({ role, asked }, index) => (role === 'buddy' && !asked ? index : []));
}

export function lectureOf(message: SessionMessage): PlaybackRequest {
  const { content, playbackText, playbackSource, playbill, nodeChanges } = message;
  const changes = nodeChanges?.changes ?? [];
  return {
    text: playbackText?.trim() ? playbackText : content,
    changes,
    source: playbackSource ?? (changes.length > 0 ? 'slides' : 'reply'),
    script: playbill ?? null,
  };
}

// Steps

/** Of the plan's steps, and of those that the class has talked about without a plan. After the last one all is gone through. */
export function stepLabels(names: readonly string[], messages: Messages): string[] {
  const count = Math.max(names.length, ...messages.map(({ step }) => (step ?? -1) + 1));
  const labels = names.length > 0 ? [...names, '整课回顾'] : [];
  return Array.from({ length: count }, (_, index) => labels[index] || `第 ${index + 1} 段`);
}

/** The step at which the class is. Quizzes and classmates' questions may come when it has gone on already. */
export function lastMessageStep(messages: Messages): number | null {
  return messages.findLast((message) => message.step !== undefined && isSaid(message))?.step ?? null;
}

export function stepsDone(messages: Messages): Set<number> {
  return new Set(messages.flatMap(({ step, stepDone }) => (stepDone && step !== undefined ? step : [])));
}
