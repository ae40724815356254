import type { Database } from 'better-sqlite3';
import { log } from '../../shared/log.ts';
import { nowUnixSeconds } from '../time.ts';
import { addMissingColumns } from './tables.ts';

/** Files from before lessons get one for each segment; sessions and cards learn which lesson they belong to. */
export function migrateLessons(database: Database, hadLessons: boolean): void {
  database.transaction(() => {
    const sessionsWereOld = addMissingColumns(database, 'learning_sessions', ['current_lesson_id']);
    // Later on, a course without lessons is one whose lessons the learner deleted.
    if (sessionsWereOld || !hadLessons) createFallbackLessons(database);
  })();
  addMissingColumns(database, 'flashcards', ['lesson_id']);
  renumberLessons(database);
  backfillLessons(database);
}

/** Passages overlap a little, and a book's front matter is not taught. */
const SHARE_OF_WHOLE_TEXT = 0.75;

/** Earlier versions lost most chapters of many books. The passages of a document tell how long it is. */
export function markPartlyTaught(database: Database): void {
  database.transaction(() => {
    if (!addMissingColumns(database, 'documents', ['is_partly_taught'])) return;
    const { changes } = database
      .prepare(
        `UPDATE documents SET is_partly_taught = 1 FROM (
           SELECT doc_id, SUM(LENGTH(source_text)) AS chars FROM learning_segments GROUP BY doc_id
         ) AS taught
         WHERE taught.doc_id = documents.id
           AND taught.chars < ? * (SELECT SUM(LENGTH(content)) FROM document_chunks WHERE doc_id = documents.id)`,
      )
      .run(SHARE_OF_WHOLE_TEXT);
    if (changes > 0) log.info(`[DB] Migration: found ${changes} documents whose courses lack chapters`);
  })();
}

const READABLE_MESSAGES = `CASE WHEN json_valid(messages) THEN messages ELSE '[]' END`;

/**
 * Earlier versions told only for classes that had ended whether the learner or an AI was there. The words tell it for all:
 * those of an AI have the number of its call, except where that has failed.
 */
export function migrateAttendance(database: Database): void {
  database.transaction(() => {
    if (!addMissingColumns(database, 'learning_sessions', ['messages', 'attended_at'])) return;
    database.exec(`
      UPDATE learning_sessions SET attended_at = COALESCE(completed_at, created_at)
      WHERE completed_at IS NOT NULL OR EXISTS (
        SELECT 1 FROM json_each(${READABLE_MESSAGES}) AS said
        WHERE CASE said.type WHEN 'object' THEN
          said.value ->> 'role' = 'user' AND said.value ->> 'llmLogId' IS NULL
          AND said.value ->> 'content' <> '你往下讲吧'
          AND NOT (said.key = 0 AND said.value ->> 'content' IN ('开始上课', '进入新课'))
        END
      )`);
  })();
}

/** Classes that have ended have their closing cards. */
export function migrateClosingCards(database: Database): void {
  database.transaction(() => {
    if (!addMissingColumns(database, 'learning_sessions', ['carded_count'])) return;
    database.exec(`
      UPDATE learning_sessions SET carded_count = json_array_length(${READABLE_MESSAGES})
      WHERE status = 'completed'`);
  })();
}

function createFallbackLessons(database: Database): void {
  const now = nowUnixSeconds();
  const { changes } = database
    .prepare(
      `INSERT INTO learning_lessons (course_id, order_index, title, segment_refs, created_at, updated_at)
       SELECT course_id, ROW_NUMBER() OVER (PARTITION BY course_id ORDER BY doc_id, order_index, id) - 1, title,
         json_array(json_object('segment_id', id, 'role', 'main', 'range_hint', '')), ?, ?
       FROM learning_segments
       WHERE course_id NOT IN (SELECT course_id FROM learning_lessons)
       ORDER BY course_id, doc_id, order_index, id`,
    )
    .run(now, now);
  if (changes > 0) log.info(`[DB] Migration: created ${changes} fallback lessons (1 片段 = 1 课)`);
}

/** An earlier version gave all lessons of a course the same position. */
function renumberLessons(database: Database): void {
  const courses = database
    .prepare(
      `SELECT course_id FROM learning_lessons GROUP BY course_id
       HAVING COUNT(*) > 1 AND MIN(order_index) = MAX(order_index)`,
    )
    .pluck()
    .all();
  const renumber = database.prepare(
    `UPDATE learning_lessons SET order_index = numbered.position FROM (
       SELECT id, ROW_NUMBER() OVER (ORDER BY id) - 1 AS position FROM learning_lessons WHERE course_id = ?
     ) AS numbered WHERE numbered.id = learning_lessons.id`,
  );
  for (const course of courses) {
    const { changes } = renumber.run(course);
    log.info(`[DB] Migration: renumbered ${changes} lessons of course ${course} (order_index 全同)`);
  }
}

interface WithoutLesson {
  id: number;
  segment_id: number | null;
}

function backfillLessons(database: Database): void {
  const sessions = database
    .prepare(
      `SELECT id, current_segment_id AS segment_id FROM learning_sessions
       WHERE current_lesson_id IS NULL AND current_segment_id IS NOT NULL`,
    )
    .all() as WithoutLesson[];
  // Most cards without a lesson come from no course at all. The indexes alone tell them apart, without reading a card.
  const cards = database
    .prepare(
      `SELECT id, segment_id FROM flashcards WHERE id IN (
         SELECT id FROM flashcards WHERE lesson_id IS NULL EXCEPT SELECT id FROM flashcards WHERE segment_id IS NULL
       )`,
    )
    .all() as WithoutLesson[];
  if (sessions.length === 0 && cards.length === 0) return;

  const lessonOfSegment = mapSegmentsToLessons(database);
  const assign = (rows: WithoutLesson[], sql: string): string => {
    const update = database.prepare(sql);
    const taught = rows.filter(({ segment_id }) => lessonOfSegment.has(segment_id));
    for (const { id, segment_id } of taught) update.run(lessonOfSegment.get(segment_id), id);
    return `${taught.length}/${rows.length}`;
  };
  database.transaction(() => {
    const ofSessions = assign(sessions, 'UPDATE learning_sessions SET current_lesson_id = ? WHERE id = ?');
    const ofCards = assign(cards, 'UPDATE flashcards SET lesson_id = ? WHERE id = ?');
    log.info(`[DB] Migration: backfilled lesson_id (${ofSessions} sessions, ${ofCards} flashcards)`);
  })();
}

/** The lesson that teaches a segment wins over one that only refers to it. */
function mapSegmentsToLessons(database: Database): Map<number | null, number> {
  const lessonOfSegment = new Map<number | null, number>();
  const lessons = database.prepare('SELECT id, segment_refs FROM learning_lessons ORDER BY id').all();
  for (const { id, segment_refs } of lessons as { id: number; segment_refs: string }[]) {
    for (const reference of readReferences(segment_refs)) {
      const segment = reference?.segment_id;
      if (typeof segment !== 'number') continue;
      if (reference?.role === 'main' || !lessonOfSegment.has(segment)) lessonOfSegment.set(segment, id);
    }
  }
  return lessonOfSegment;
}

function readReferences(text: string): ({ segment_id?: unknown; role?: unknown } | null)[] {
  try {
    const references = JSON.parse(text);
    return Array.isArray(references) ? references : [];
  } catch {
    return [];
  }
}
