/** Flashcards and the marks by which a learner keeps them in review or out of it. */
import type { QuestionType } from '../../shared/questionTypes.ts';
import type { Flashcard } from '../../shared/records/flashcard.ts';
import { getDatabase } from '../index.ts';
import { nowUnixSeconds, unixSecondsToIso } from '../time.ts';
import { insertRow, updateRow } from '../writeRows.ts';
import type { LearningContext } from './learningContext.ts';

/**
 * The condition that a card `f` would take part in review if it was collected. A node's mark stands behind its deck in
 * the row: an index of the few marked nodes spares reading the decks of all others.
 */
export const WANTED_CARD_SQL = `(COALESCE(f.importance, 1) <> 0
  AND (f.node_id IS NULL OR f.node_id NOT IN (SELECT id FROM nodes WHERE no_cards <> 0)))`;

/** The condition that a card `f` takes part in review, due counts, statistics and exams. */
export const ACTIVE_CARD_SQL = `(${WANTED_CARD_SQL} AND COALESCE(f.collected, 0) <> 0)`;

interface CardContent {
  node_id?: number | null;
  front: string;
  back: string;
  question_type: QuestionType;
  options?: string[];
  correct_answer?: string;
  importance?: unknown;
}

export interface FlashcardInput extends CardContent, Partial<LearningContext> {
  collected?: unknown;
}

/** 0 to 3; anything that is not such a number counts as 1. */
export function normalizeImportance(value: unknown): number {
  const whole = typeof value === 'number' ? Math.trunc(value) : 1;
  return whole >= 0 && whole <= 3 ? Math.abs(whole) : 1;
}

export function uniquePositiveIds(ids: unknown): number[] {
  if (!Array.isArray(ids)) return [];
  return [...new Set(ids.filter((id) => Number.isInteger(id) && id > 0))];
}

export function countMapFlashcards(mindmapId: number): number {
  const count = getDatabase()
    .prepare('SELECT COUNT(*) FROM flashcards WHERE node_id IN (SELECT id FROM nodes WHERE mindmap_id = ?)')
    .pluck()
    .get(mindmapId);
  return count as number;
}

/** As a record has it. */
function contentOf(card: CardContent) {
  return {
    node_id: card.node_id ?? null,
    front: card.front,
    back: card.back,
    question_type: card.question_type,
    options: card.options ?? [],
    correct_answer: card.correct_answer ?? '',
    importance: normalizeImportance(card.importance),
  } satisfies Record<keyof CardContent, unknown>;
}

export function insertFlashcard(input: FlashcardInput): Flashcard {
  const now = nowUnixSeconds();
  const card = {
    ...contentOf(input),
    course_id: input.course_id ?? null,
    lesson_id: input.lesson_id ?? null,
    segment_id: input.segment_id ?? null,
    collected: Number(input.collected) === 1 ? 1 : 0,
  };
  const id = insertRow('flashcards', {
    ...card,
    options: JSON.stringify(card.options),
    session_id: input.session_id ?? null,
    created_at: now,
  } satisfies Record<keyof FlashcardInput | 'created_at', unknown>);
  return { id, ...card, created_at: unixSecondsToIso(now) };
}

/** Rewrites the card's content; its schedule, its place in the deck and its origin stay. */
export function updateFlashcard(cardId: number, input: CardContent): boolean {
  const content = contentOf(input);
  return updateRow('flashcards', cardId, { ...content, options: JSON.stringify(content.options) });
}

/** How many cards had another importance before. */
export function setFlashcardsImportance(cardIds: unknown, importance: unknown): number {
  return setOnCards('importance', normalizeImportance(importance), cardIds);
}

export function setFlashcardsCollected(cardIds: unknown, collected: unknown): number {
  return setOnCards('collected', collected ? 1 : 0, cardIds);
}

function setOnCards(column: 'importance' | 'collected', value: number, cardIds: unknown): number {
  const ids = uniquePositiveIds(cardIds);
  if (ids.length === 0) return 0;
  return getDatabase()
    .prepare(
      `UPDATE flashcards SET ${column} = @value
       WHERE id IN (SELECT value FROM json_each(@ids)) AND ${column} IS NOT @value`,
    )
    .run({ value, ids: JSON.stringify(ids) }).changes;
}

/** Ids without a card are missing from the map. */
export function getCollectedMap(cardIds: unknown): Map<number, boolean> {
  const rows = readFromCards('COALESCE(collected, 0) <> 0', uniquePositiveIds(cardIds));
  return new Map(rows.map(([id, collected]) => [id, collected === 1]));
}

export function getCorrectAnswers(cardIds: number[]): Map<number, string> {
  return new Map(readFromCards('correct_answer', cardIds) as [number, string][]);
}

function readFromCards(expression: string, ids: number[]): [number, unknown][] {
  if (ids.length === 0) return [];
  return getDatabase()
    .prepare(`SELECT id, ${expression} FROM flashcards WHERE id IN (SELECT value FROM json_each(?))`)
    .raw()
    .all(JSON.stringify(ids)) as [number, unknown][];
}

/** Every card of the node, also those out of review. */
export function listNodeFlashcards(
  nodeId: number,
): Pick<Flashcard, 'id' | 'front' | 'back' | 'correct_answer' | 'importance'>[] {
  return getDatabase()
    .prepare(
      `SELECT id, front, back, correct_answer, COALESCE(importance, 1) AS importance
       FROM flashcards WHERE node_id = ? ORDER BY id`,
    )
    .all(nodeId) as ReturnType<typeof listNodeFlashcards>;
}

/** The node's newest card that a course stands behind. */
export function latestCourseCard(nodeId: number): number | null {
  const id = getDatabase()
    .prepare('SELECT MAX(id) FROM flashcards WHERE node_id = ? AND course_id IS NOT NULL')
    .pluck()
    .get(nodeId);
  return id as number | null;
}

/** The cards of a course, oldest first: of more than fit, those of the given nodes and then the newest. */
export function listCourseFlashcards(
  courseId: number,
  nodeIds: readonly number[],
  most: number,
): Pick<Flashcard, 'id' | 'node_id' | 'front' | 'correct_answer' | 'importance'>[] {
  const cards = getDatabase()
    .prepare(
      `SELECT id, node_id, front, correct_answer, COALESCE(importance, 1) AS importance,
         COALESCE(node_id IN (SELECT value FROM json_each(@nodeIds)), 0) AS is_near
       FROM flashcards WHERE course_id = @courseId OR is_near ORDER BY is_near DESC, id DESC LIMIT @most`,
    )
    .all({ courseId, nodeIds: JSON.stringify(nodeIds), most }) as ReturnType<typeof listCourseFlashcards>;
  return cards.sort((a, b) => a.id - b.id);
}

/** Marks a knowledge point as needing no cards; false when there is no such node. */
export function setNodeNoCards(nodeId: number, noCards: unknown): boolean {
  const { changes } = getDatabase()
    .prepare('UPDATE nodes SET no_cards = ? WHERE id = ?')
    .run(noCards ? 1 : 0, nodeId);
  return changes > 0;
}
