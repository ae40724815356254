/** The pieces of source text from which a course is made. They stay when their document is deleted. */
import type { Lesson, Segment } from '../../shared/records/learning.ts';
import { getDatabase } from '../index.ts';
import { parseTextList } from '../storedJson.ts';
import { storeTogether } from '../storeTogether.ts';
import { nowUnixSeconds, unixSecondsToIso } from '../time.ts';

type SegmentRow = {
  [Column in keyof Segment]: Column extends 'created_at' | 'updated_at'
    ? number
    : Segment[Column] extends string[]
      ? string
      : Segment[Column];
};

/** A segment without its text, which can be as long as a book's chapter. */
interface SegmentPlace extends Pick<Segment, 'id' | 'doc_id'> {
  /** Its document was deleted. */
  is_lost: 0 | 1;
}

export type SegmentInput = Pick<Segment, 'chapter_index' | 'title' | 'source_text'>;

export function getSegment(id: number): Segment | null {
  const row = getDatabase().prepare('SELECT * FROM learning_segments WHERE id = ?').get(id);
  return row ? toSegment(row as SegmentRow) : null;
}

/** What the lesson teaches first of all. */
export function mainSegment(lesson: Lesson): Segment | null {
  const id = mainSegmentId(lesson);
  return id === undefined ? null : getSegment(id);
}

export function mainSegmentId({ segment_refs }: Pick<Lesson, 'segment_refs'>): number | undefined {
  return (segment_refs.find(({ role }) => role === 'main') ?? segment_refs[0])?.segment_id;
}

/** In reading order: by the order of the documents, those that are gone last. */
export function listSegmentPlaces(courseId: number): SegmentPlace[] {
  return getDatabase()
    .prepare(
      `SELECT s.id, s.doc_id, d.id IS NULL AS is_lost FROM learning_segments s LEFT JOIN documents d ON d.id = s.doc_id
       WHERE s.course_id = ? ORDER BY d.sort_order NULLS LAST, s.doc_id, s.order_index`,
    )
    .all(courseId) as SegmentPlace[];
}

/** Texts whose document was deleted, and those of the same names in their courses that may be their new copies. */
export function listNamesakes(): (SegmentPlace & { course_id: number })[] {
  return getDatabase()
    .prepare(
      `WITH texts AS MATERIALIZED (
         SELECT id, doc_id, course_id, title, doc_id NOT IN (SELECT id FROM documents) AS is_lost FROM learning_segments
       )
       SELECT id, doc_id, course_id, is_lost FROM texts WHERE (course_id, title) IN (
         SELECT course_id, title FROM texts WHERE is_lost
         INTERSECT SELECT course_id, title FROM texts WHERE NOT is_lost
       )`,
    )
    .all() as ReturnType<typeof listNamesakes>;
}

/** Classes and cards go over to the new one. */
export function replaceSegment(id: number, newId: number): void {
  const database = getDatabase();
  const sessions = 'UPDATE learning_sessions SET current_segment_id = ? WHERE current_segment_id = ?';
  database.prepare(sessions).run(newId, id);
  database.prepare('UPDATE flashcards SET segment_id = ? WHERE segment_id = ?').run(newId, id);
}

export function deleteSegment(id: number): void {
  getDatabase().prepare('DELETE FROM learning_segments WHERE id = ?').run(id);
}

/** A document of the course's base that has a text, but no segment yet, or not all of them. */
export interface NewDocument {
  id: number;
  filename: string;
  filepath: string;
  file_type: string;
}

export function listNewDocuments(kbId: number): NewDocument[] {
  return getDatabase()
    .prepare(
      `SELECT id, filename, filepath, file_type FROM documents
       WHERE kb_id = @kbId AND chunk_count > 0 AND (is_partly_taught OR id NOT IN (
         SELECT s.doc_id FROM learning_segments s JOIN learning_courses c ON c.id = s.course_id WHERE c.kb_id = @kbId
       )) ORDER BY sort_order, id`,
    )
    .all({ kbId }) as NewDocument[];
}

/** In their order in the document. */
export function listSegmentsOfDocument(courseId: number, docId: number): Segment[] {
  const rows = getDatabase()
    .prepare('SELECT * FROM learning_segments WHERE course_id = ? AND doc_id = ? ORDER BY order_index, id')
    .all(courseId, docId);
  return (rows as SegmentRow[]).map(toSegment);
}

/** All of a document at once: new ones, and the places of those that the course has. */
export function insertSegments(
  courseId: number,
  docId: number,
  segments: readonly (SegmentInput | Pick<Segment, 'id'>)[],
): void {
  const database = getDatabase();
  const now = nowUnixSeconds();
  const insert = database.prepare(
    `INSERT INTO learning_segments
       (course_id, doc_id, chapter_index, order_index, title, source_text, status, created_at, updated_at)
     VALUES (@courseId, @docId, @chapter_index, @order_index, @title, @source_text, 'ready', @now, @now)`,
  );
  const move = database.prepare('UPDATE learning_segments SET order_index = @order_index WHERE id = @id');
  storeTogether(() => {
    for (const [order_index, segment] of segments.entries()) {
      if ('id' in segment) move.run({ ...segment, order_index });
      else insert.run({ ...segment, courseId, docId, order_index, now });
    }
    database.prepare('UPDATE documents SET is_partly_taught = 0 WHERE id = ?').run(docId);
  });
}

function toSegment(row: SegmentRow): Segment {
  return {
    ...row,
    derivation_steps: parseTextList(row.derivation_steps),
    new_concepts: parseTextList(row.new_concepts),
    created_at: unixSecondsToIso(row.created_at),
    updated_at: unixSecondsToIso(row.updated_at),
  };
}
