/** Answers what a learner asks about the card or the node in front of him. */
import { askModel } from '../ai/askModel.ts';
import { reviewAsk } from '../ai/prompts/learning/reviewQuestions.ts';
import { sentSource } from '../ai/prompts/sentSource.ts';
import { questionKey } from '../ai/questionKey.ts';
import { joinWork } from '../base/joinWork.ts';
import { insertExchange, listConversation, readMaterialsOf } from '../db/cards/questions.ts';
import { getCourse } from '../db/course/courses.ts';
import { storeTogether } from '../db/storeTogether.ts';
import { retrieveContext } from '../kb/search/retrieve.ts';
import { trimmedText, typedText } from '../shared/looseValues.ts';
import type { ReviewMaterial } from '../shared/records/reviewQuestion.ts';
import { clipMaterials } from './materials.ts';
import {
  classChat,
  describeCard,
  describeLesson,
  describeNode,
  type ReviewSubject,
  resolveSubject,
} from './questionSubject.ts';
import { findOpenThread, openThread } from './threads.ts';

/**
 * Counted in messages, whoever said them, when the history handed in is cut.
 */
const CONVERSATION_MESSAGES = 12;
const RETRIEVAL = { topK: 5, maxTokens: 1200, scene: 'review' };

export interface ReviewQuestion {
  card_id?: number | null;
  node_id?: number | null;
  question: string;
  chosen?: string;
  round_id: number;
  /** Handed in with this question. */
  materials?: readonly Partial<ReviewMaterial>[];
  /** What was said before, for a subject of which nothing is stored. */
  history?: readonly { role: string; content: string }[];
  agent_id?: number | null;
}

const underWay = new Map<string, Promise<string>>();

/**
 * Resolves with the answer once the exchange has been stored. Subject, thread and payload are read
 * before the model is asked, and an error up to its reply leaves nothing of the exchange stored.
 */
export async function ask(asked: ReviewQuestion): Promise<string> {
  const question = typedText(asked.question);
  if (!question) throw new Error('提问不能为空');
  const subject = resolveSubject(asked.card_id, asked.node_id);
  const thread = findOpenThread(subject.ids, asked.round_id);
  // Whoever has begun a talk goes on with it.
  const agentId = thread ? thread.agent_id : (asked.agent_id ?? null);
  const materials = clipMaterials(asked.materials ?? []);
  // What was handed in now comes first, then what the open thread already holds, and the sum is
  // clipped again. Only the new materials go to keep, so a follow-up question does not store the
  // earlier ones a second time.
  const sent = clipMaterials([...materials, ...(thread ? readMaterialsOf([thread.id]) : [])]);
  const lesson = describeLesson(subject);
  const payload = {
    ...(subject.card
      ? { subject_kind: 'card', card: describeCard(subject.card, trimmedText(asked.chosen) || undefined) }
      : { subject_kind: 'node', node: describeNode(subject.node!) }),
    lesson: { ...lesson, source_text: sentSource(lesson.source_text) },
    lesson_chat: classChat(subject.source),
    conversation: conversationOn(subject, asked.history ?? []),
    question,
    materials: sent.length > 0 ? sent : undefined,
  };

  // The key covers the whole payload, so the same words asked after another message, or with other
  // materials, count as different work. The references are looked up inside the work and are not
  // part of the key.
  return joinWork(underWay, questionKey([subject.ids, asked.round_id, agentId, payload]), async () => {
    // Takes the full source text of the lesson, not the form that sentSource made for the payload.
    const references = await findReferences(subject, question, lesson.source_text);
    const { reply } = await askModel({
      title: '复习 · 卡片答疑',
      spec: reviewAsk,
      payload: { ...payload, kb_references: references || undefined },
      agentId,
      proseField: 'answer',
      emptyMessage: '答疑返回空结果',
    });
    // Checked before keep, so that a blank answer never becomes part of the stored conversation.
    const answer = trimmedText(reply.answer);
    if (!answer) throw new Error('答疑返回了空回答，请重试');
    keep(asked, { question, answer, materials, agentId });
    return answer;
  });
}

/** The subject may be gone by now, and its thread may be filed. */
function keep(
  { card_id, node_id, round_id }: ReviewQuestion,
  {
    agentId: agent_id,
    ...said
  }: { question: string; answer: string; materials: ReviewMaterial[]; agentId: number | null },
): void {
  storeTogether(() => {
    // Resolved anew, because the model took its time: ids and course are those of this moment. For
    // the same reason openThread looks for a thread again, and begins another if the earlier one
    // is being filed by now.
    const { ids, source } = resolveSubject(card_id, node_id);
    const course_id = source?.course_id ?? null;
    const segment_id = source?.segment_id ?? null;
    const lesson_session_id = source?.session_id ?? null;
    const of = { ...ids, course_id, segment_id };
    const session_id = openThread({ ...of, round_id, lesson_session_id, agent_id });
    insertExchange({ ...of, session_id, ...said });
  });
}

/**
 * Stored messages win outright and are never mixed with the history handed in. Of that history,
 * blank messages go first and the last twelve of the rest stay: of 15 with one blank, 14 remain
 * and 12 are sent.
 */
function conversationOn({ ids }: ReviewSubject, history: NonNullable<ReviewQuestion['history']>) {
  const stored = listConversation(ids, CONVERSATION_MESSAGES);
  if (stored.length > 0) return stored;
  return history.filter((message) => trimmedText(message?.content)).slice(-CONVERSATION_MESSAGES);
}

/**
 * Answers an empty string without a course or a knowledge base, which ask turns into undefined.
 */
async function findReferences(
  { card, node, source }: ReviewSubject,
  question: string,
  excludeText: string,
): Promise<string> {
  const course = source?.course_id ? getCourse(source.course_id) : null;
  if (!course?.kb_id) return '';
  // The front or title goes along because a question such as "why?" names nothing to search for.
  const query = `${card ? card.front : node!.title}\n${question}`;
  return retrieveContext(course.kb_id, query, { ...RETRIEVAL, excludeText });
}
