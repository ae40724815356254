/** Flashcards as they are reviewed: which are due, their schedules, and how many there are. */
import { isQuestionType } from '../../shared/questionTypes.ts';
import { MOST_LISTED_CARDS, type ReviewCard, type Schedule } from '../../shared/records/flashcard.ts';
import { getDatabase } from '../index.ts';
import { SCHEDULE_COLUMNS } from '../schema/review.ts';
import { parseTextList } from '../storedJson.ts';
import { storeTogether } from '../storeTogether.ts';
import { nowUnixSeconds } from '../time.ts';
import { updateRow } from '../writeRows.ts';
import { ACTIVE_CARD_SQL, uniquePositiveIds, WANTED_CARD_SQL } from './flashcards.ts';

/** Where each field of a card is found. */
const SOURCES: Record<keyof ReviewCard, string> = {
  id: 'f.id',
  course_id: 'f.course_id',
  segment_id: 'f.segment_id',
  lesson_id: 'f.lesson_id',
  session_id: 'f.session_id',
  node_id: 'f.node_id',
  mindmap_id: 'COALESCE(n.mindmap_id, s.mindmap_id)',
  course_name: `COALESCE(c.name, '')`,
  lesson_title: `COALESCE(l.title, '')`,
  segment_title: `COALESCE(g.title, '')`,
  front: 'f.front',
  back: 'f.back',
  question_type: 'f.question_type',
  options: 'f.options',
  correct_answer: 'f.correct_answer',
  importance: 'COALESCE(f.importance, 1)',
  collected: 'COALESCE(f.collected, 0)',
  no_cards: 'COALESCE(n.no_cards, 0)',
  state: 'f.state',
  stability: 'f.stability',
  difficulty: 'f.difficulty',
  repetitions: 'f.repetitions',
  lapses: 'f.lapses',
  scheduled_days: 'f.scheduled_days',
  next_review: 'f.next_review',
  created_at: 'f.created_at',
};

const RECORDS = `
  SELECT ${Object.entries(SOURCES).map(([field, source]) => `${source} AS ${field}`)}
  FROM flashcards f
  LEFT JOIN learning_lessons l ON l.id = f.lesson_id
  LEFT JOIN learning_segments g ON g.id = f.segment_id
  LEFT JOIN learning_courses c ON c.id = f.course_id
  LEFT JOIN nodes n ON n.id = f.node_id
  LEFT JOIN learning_sessions s ON s.id = f.session_id`;

type CardRow = Omit<ReviewCard, 'options'> & { options: string };

function readCards(rest: string, parameters: Record<string, unknown>): ReviewCard[] {
  const rows = getDatabase().prepare(`${RECORDS} ${rest}`).all(parameters) as CardRow[];
  return rows.map((row) => ({
    ...row,
    question_type: isQuestionType(row.question_type) ? row.question_type : 'true_false',
    options: parseTextList(row.options),
  }));
}

export function getReviewCard(id: number): ReviewCard | null {
  return readCards('WHERE f.id = @id', { id })[0] ?? null;
}

interface DueFilter {
  courseId?: number | null;
  nodeId?: number | null;
  includeNotDue?: boolean;
}

/**
 * The cards to review: those never reviewed first, then the longest overdue, and of equal ones the most important. The
 * limit never leaves out those being learned, which ought to come back within minutes.
 */
export function listDue(limit: number, { courseId, nodeId, includeNotDue }: DueFilter = {}): ReviewCard[] {
  const conditions = [
    ACTIVE_CARD_SQL,
    courseId && 'f.course_id = @courseId',
    nodeId && 'f.node_id = @nodeId',
    !includeNotDue && DUE,
  ].filter(Boolean);
  return readCards(
    `WHERE f.id IN (
       SELECT f.id FROM flashcards f WHERE ${conditions.join(' AND ')}
       ORDER BY f.state IN (1, 3) DESC, ${DUE_ORDER} LIMIT @limit
     ) ORDER BY ${DUE_ORDER}`,
    { courseId, nodeId, limit, now: nowUnixSeconds() },
  );
}

/** NULL comes first by itself. */
const DUE_ORDER = 'f.next_review, f.importance DESC, f.id';
const DUE = '(f.next_review IS NULL OR f.next_review <= @now)';

interface ListFilter {
  courseId?: number | null;
  nodeId?: number | null;
  keyword?: string | null;
  collected?: boolean | null;
}

/** The newest cards, also those out of review. In the keyword, % and _ stand for any characters. */
export function listCards({ courseId, nodeId, keyword, collected }: ListFilter): ReviewCard[] {
  const words = keyword?.trim();
  const conditions = [
    courseId && 'course_id = @courseId',
    nodeId && 'node_id = @nodeId',
    words && HAS_WORDS,
    typeof collected === 'boolean' && `COALESCE(collected, 0) ${collected ? '<>' : '='} 0`,
  ].filter(Boolean);
  // Chosen first: a sort of whole records would carry every text along.
  return readCards(
    `WHERE f.id IN (
       SELECT id FROM flashcards WHERE ${conditions.join(' AND ') || 'TRUE'}
       ORDER BY created_at DESC, id DESC LIMIT ${MOST_LISTED_CARDS}
     ) ORDER BY f.created_at DESC, f.id DESC`,
    { courseId, nodeId, pattern: `%${words}%` },
  );
}

const named = (column: string, table: string, name: string) =>
  `${column} IN (SELECT id FROM ${table} WHERE ${name} LIKE @pattern)`;

/** In the card, or in the names of where it comes from. */
const HAS_WORDS = `(${[
  'front LIKE @pattern',
  'back LIKE @pattern',
  named('course_id', 'learning_courses', 'name'),
  named('lesson_id', 'learning_lessons', 'title'),
  named('segment_id', 'learning_segments', 'title'),
].join(' OR ')})`;

const SCHEDULE = Object.keys(SCHEDULE_COLUMNS).map((column) => `f.${column}`);

export function getSchedule(cardId: number): Schedule | null {
  const row = getDatabase().prepare(`SELECT ${SCHEDULE} FROM flashcards f WHERE f.id = ?`).get(cardId);
  return (row as Schedule | undefined) ?? null;
}

export function saveSchedule(cardId: number, schedule: Schedule): void {
  updateRow('flashcards', cardId, schedule);
}

export interface NodeCard extends Schedule {
  node_id: number;
  /** 1 = takes part in review. */
  live: number;
}

/** Every card on a node of the map, by node. */
export function listMapCards(mindmapId: number): NodeCard[] {
  const rows = getDatabase()
    .prepare(
      `SELECT f.node_id, ${ACTIVE_CARD_SQL} AS live, ${SCHEDULE} FROM flashcards f
       WHERE f.node_id IN (SELECT id FROM nodes WHERE mindmap_id = ?) ORDER BY f.node_id`,
    )
    .all(mindmapId);
  return rows as NodeCard[];
}

/** When each card that takes part in review is due; null = at once. */
export function liveReviewTimes(): (number | null)[] {
  const times = getDatabase()
    .prepare(`SELECT f.next_review FROM flashcards f WHERE ${ACTIVE_CARD_SQL}`)
    .pluck()
    .all();
  return times as (number | null)[];
}

interface CardCount {
  /** Null for those due at once. */
  time: number | null;
  /** Take part in review. */
  live: number;
  /** Would take part if they were collected. */
  uncollected: number;
}

/** Counts the cards due from each of these times, in Unix seconds, until the next one, and those due at once. */
export function countCardsByDue(times: readonly number[]): CardCount[] {
  // One range of the index after the other: SQLite counts there many times faster than it hands out rows.
  const count = (when: string) =>
    getDatabase().prepare(
      `SELECT @time AS time, COUNT(*) FILTER (WHERE COALESCE(f.collected, 0) <> 0) AS live,
         COUNT(*) FILTER (WHERE COALESCE(f.collected, 0) = 0) AS uncollected
       FROM flashcards f WHERE ${WANTED_CARD_SQL} AND ${when}`,
    );
  const between = count('f.next_review >= @time AND f.next_review < @end');
  const counts = times.map((time, index) =>
    between.get({ time, end: times[index + 1] ?? Number.POSITIVE_INFINITY }),
  );
  return [count('f.next_review IS NULL').get({ time: null }), ...counts] as CardCount[];
}

/** When the first card falls due that isn't yet; null for none. */
export function nextDueTime(now: number): number | null {
  const time = getDatabase()
    .prepare(
      `SELECT f.next_review FROM flashcards f WHERE f.next_review > ? AND ${ACTIVE_CARD_SQL}
       ORDER BY f.next_review LIMIT 1`,
    )
    .pluck()
    .get(now);
  return (time as number | undefined) ?? null;
}

/** With everything that was asked about them. */
export function deleteCards(cardIds: unknown): number {
  const ids = JSON.stringify(uniquePositiveIds(cardIds));
  const database = getDatabase();
  const deleteOf = (table: string, column: string) =>
    database.prepare(`DELETE FROM ${table} WHERE ${column} IN (SELECT value FROM json_each(?))`).run(ids);
  return storeTogether(() => {
    for (const table of ['review_materials', 'review_messages', 'review_sessions']) {
      deleteOf(table, 'card_id');
    }
    return deleteOf('flashcards', 'id').changes;
  });
}
