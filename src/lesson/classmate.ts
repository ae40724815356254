/** The classmate who sits beside the learner and asks for the reasons that the tutor has left out. */
import { askModel } from '../ai/askModel.ts';
import { buddy } from '../ai/prompts/learning/classmates.ts';
import { MARKERS } from '../ai/prompts/learning/markers.ts';
import { limits } from '../ai/prompts/limits.ts';
import { getDefaultProvider } from '../ai/providers.ts';
import { joinWork } from '../base/joinWork.ts';
import { appendMessages, getSession } from '../db/sessions.ts';
import { log } from '../shared/log.ts';
import { ASKING_ACTIONS, type SessionMessage } from '../shared/records/learning.ts';
import { quizAtHand } from './occasion.ts';

const TRANSCRIPT_MESSAGES = 40;
const ONE_LINE = /^.{0,80}$/;
const WITHOUT_REASONS = new Set(['quiz', 'preview_segment', 'complete_session']);

/** By class, the last turn that has left her no question. A page that comes back to the class asks her anew. */
const understood = new Map<number, string>();

/** By class and what she has just heard: each device on which the class is open asks her. */
const thinking = new Map<string, Promise<SessionMessage[]>>();

/** Adds to the class what the classmate would ask now, for the learner to choose from. */
export async function buddyAsk(sessionId: number): Promise<SessionMessage[]> {
  getDefaultProvider();
  const session = getSession(sessionId);
  if (!session || session.status === 'completed') return [];
  const transcript = heard(session.messages);
  const justTaught = transcript.pop();
  if (justTaught?.role !== 'assistant' || justTaught.content.trim() === '') return [];
  // The learner has been given something to think about: nobody interrupts him.
  if (ASKING_ACTIONS.has(justTaught.action ?? '')) return [];
  // A single line gives no reasons that one could miss.
  if (ONE_LINE.test(justTaught.content.trim())) return [];
  // Nor while it is a quiz that they talk about.
  const before = session.messages.slice(0, session.messages.indexOf(justTaught));
  if (quizAtHand(before, true)) return [];
  const { step, content } = justTaught;
  if (understood.get(sessionId) === content) return [];
  return joinWork(thinking, `${sessionId}/${content}`, async () => {
    const questions = await askStudyBuddy(transcript, content.trim());
    if (questions?.length === 0) understood.set(sessionId, content);
    const messages = (questions ?? []).map((question) => ({ ...question, step }));
    if (messages.length > 0) appendMessages(sessionId, messages);
    return messages;
  });
}

/** Without quizzes, which are nobody's words, and without previews and farewells, which give no reasons. */
function heard(messages: readonly SessionMessage[]): SessionMessage[] {
  const opening = messages.find(({ role }) => role === 'assistant');
  return messages.filter(
    (message) =>
      message !== opening && !(message.role === 'assistant' && WITHOUT_REASONS.has(message.action ?? '')),
  );
}

/** Null when she could not be asked: the class goes on without. */
async function askStudyBuddy(
  transcript: readonly SessionMessage[],
  justTaught: string,
): Promise<SessionMessage[] | null> {
  const record = transcript.slice(-TRANSCRIPT_MESSAGES).map(transcriptLine).join('\n');
  const alreadyAsked = transcript.flatMap(({ role, content }) => (role === 'buddy' ? content : []));
  try {
    const { reply, logId } = await askModel({
      title: '学习 · 学伴提问',
      spec: buddy,
      messages: [
        { role: 'user', content: `${MARKERS.classTranscript}\n${record || '（还没有说过话）'}` },
        { role: 'user', content: `${MARKERS.justTaught}\n${justTaught}` },
      ],
      emptyMessage: '学伴没有给出回答',
    });
    const questions = pickBuddyQuestions(reply.questions, alreadyAsked);
    if (questions.length === 0) log.info('[StudyBuddy] 学伴这次没给出可用的疑问');
    return questions.map((content) => ({ role: 'buddy', content, asked: false, llmLogId: logId }));
  } catch (error) {
    log.warn('[StudyBuddy] 学伴提问失败（这一回合没有候选问题）:', error);
    return null;
  }
}

function transcriptLine({ role, content, asked }: SessionMessage): string {
  if (role === 'assistant') return `老师：${content}`;
  if (role === 'user') return `学习者：${content}`;
  return `我（${asked ? '已经问出口的' : '心里想过、没问出口'}）：${content}`;
}

/** Questions that differ only in blanks and case are the same. */
function pickBuddyQuestions(questions: readonly unknown[], alreadyAsked: readonly string[]): string[] {
  const keyOf = (text: string) => text.replace(/\s/g, '').toLowerCase();
  const known = new Set(alreadyAsked.map(keyOf));
  const picked = questions.flatMap((question) => {
    const text = typeof question === 'string' ? question.replace(/\s+/g, ' ').trim() : '';
    if (text === '' || known.has(keyOf(text))) return [];
    known.add(keyOf(text));
    return text;
  });
  return picked.slice(0, limits.BUDDY_QUESTION_COUNT);
}
