/** What a learner asks about in review, a card or a node, and what the program knows about it. */
import { lessonSourceText } from '../course/lessonSource.ts';
import { latestCourseCard } from '../db/cards/flashcards.ts';
import type { SubjectIds } from '../db/cards/questions.ts';
import { getReviewCard } from '../db/cards/reviewCards.ts';
import { getLesson } from '../db/course/lessons.ts';
import { getSegment } from '../db/course/segments.ts';
import { getNode, listChildSummaries } from '../db/maps/mindmaps.ts';
import { listRecallAttempts } from '../db/practice/recallAttempts.ts';
import { findClassOn, getSession } from '../db/sessions.ts';
import { nodeMaterial } from '../maps/nodeMaterial.ts';
import { shorten } from '../shared/cutText.ts';
import { deckToNotes } from '../shared/deckText.ts';
import { log } from '../shared/log.ts';
import type { ReviewCard } from '../shared/records/flashcard.ts';
import type { SessionMessage } from '../shared/records/learning.ts';
import type { MindmapNode } from '../shared/records/mindmap.ts';

const RECALLS_TOLD = 3;
const RECALL_MAX_CHARS = 800;
const CLASS_MESSAGES = 50;

export interface ReviewSubject {
  ids: SubjectIds;
  card: ReviewCard | null;
  /** Of a card, the one that it belongs to. */
  node: MindmapNode | null;
  /** The card that knows the lesson: of a node, its newest one from a course. */
  source: ReviewCard | null;
}

/** A card wins over a node. */
export function resolveSubject(cardId: unknown, nodeId: unknown): ReviewSubject {
  if (isId(cardId)) {
    const card = getReviewCard(cardId);
    if (!card) throw new Error('这张闪卡已经不在了，翻到下一张再问');
    const node = card.node_id === null ? null : getNode(card.node_id);
    return { ids: { card_id: cardId, node_id: null }, card, node, source: card };
  }
  if (!isId(nodeId)) throw new Error('没有可以提问的复习对象');
  const node = getNode(nodeId);
  if (!node) throw new Error('这个知识点已经不在了');
  const cardOfCourse = latestCourseCard(nodeId);
  const source = cardOfCourse === null ? null : getReviewCard(cardOfCourse);
  return { ids: { card_id: null, node_id: nodeId }, card: null, node, source };
}

const isId = (value: unknown): value is number => Number.isInteger(value) && value !== 0;

/** With what the learner has chosen, or he could not be told why it is wrong. */
export function describeCard(
  { front, question_type, options, correct_answer, back }: ReviewCard,
  chosen: string | undefined,
) {
  return { front, question_type, options, correct_answer, explanation: back, chosen };
}

/** With what hangs below the node, where the answer often is, and the last attempts to recall it. */
export function describeNode(node: MindmapNode) {
  return {
    title: node.title,
    path: nodeMaterial(node).path,
    notes: nodeNotes(node),
    children: listChildSummaries(node.id).map(({ title, content }) => ({ title, content })),
    recalls: listRecallAttempts(node.id, RECALLS_TOLD).map(
      ({ rating, answer, content, children, thread }) => ({
        rating,
        answer: shorten(answer, RECALL_MAX_CHARS),
        missed: [...content.missed, ...children.missed],
        wrong: [...content.wrong, ...children.wrong],
        thread,
      }),
    ),
  };
}

/** The plain text of a deck would lack its tables, and all that the teacher has explained. */
export function nodeNotes({ content, description }: MindmapNode): string {
  return [content, deckToNotes(description)].filter((part) => part.trim()).join('\n\n');
}

/** The textbook's words on the subject, or what the learner's own map says when no course stands behind it. */
export function describeLesson({ source, node }: ReviewSubject) {
  const lesson = source?.lesson_id ? getLesson(source.lesson_id) : null;
  const segment = source?.segment_id ? getSegment(source.segment_id) : null;
  const isTaught = Boolean(lesson || segment?.source_text);
  const textbook = lesson ? lessonSourceText(lesson) : segment?.source_text;
  const notes = node ? `${node.title}\n\n${nodeNotes(node)}`.trim() : '';
  return {
    origin: isTaught ? 'textbook' : 'learner_notes',
    course_name: source?.course_name ?? '',
    title: lesson?.title || source?.lesson_title || source?.segment_title || '',
    goal: lesson?.goal || lesson?.lesson_plan?.goal || segment?.learning_objective || '',
    source_text: isTaught ? textbook! : notes,
  };
}

/** What was said when the subject was taught. */
export function classChat(source: ReviewCard | null): Pick<SessionMessage, 'role' | 'content'>[] {
  if (!source?.course_id) return [];
  try {
    const session = source.session_id ? getSession(source.session_id) : findClassOn(source);
    return (session?.messages ?? [])
      .filter(({ role, content, asked }) => content?.trim() && (role !== 'buddy' || asked))
      .slice(-CLASS_MESSAGES)
      .map(({ role, content }) => ({ role, content }));
  } catch (error) {
    log.warn('[ReviewService] 课堂记录没读出来，这一问按没有课堂记录处理:', error);
    return [];
  }
}
