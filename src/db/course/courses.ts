/*
 * Finds, creates and touches the courses that belong to knowledge bases. Times are stored as Unix
 * seconds and leave as ISO strings. All lookups go through one reader, and a new course is read
 * back through it too, so it has the same form as an old one.
 */
import type { Course } from '../../shared/records/learning.ts';
import { getDatabase } from '../index.ts';
import { nowUnixSeconds, unixSecondsToIso } from '../time.ts';
import { insertRow, updateRow } from '../writeRows.ts';

type CourseRow = Omit<Course, 'created_at' | 'updated_at'> & { created_at: number; updated_at: number };

export function getCourse(id: number): Course | null {
  return readCourse('id = ?', id);
}

export function getCourseByKb(kbId: number): Course | null {
  return readCourse('kb_id = ? ORDER BY id', kbId);
}

/**
 * For an unknown document the subquery is NULL, which equals nothing, so the answer is null.
 */
export function getCourseByDoc(docId: number): Course | null {
  return readCourse('kb_id = (SELECT kb_id FROM documents WHERE id = ?) ORDER BY id', docId);
}

/** A course without a name of its own is called after its knowledge base. */
export function getOrCreateCourse(kbId: number, name?: string): Course {
  // An existing course is returned as it is: the name given counts only on creation.
  const course = getCourseByKb(kbId);
  if (course) return course;
  const now = nowUnixSeconds();
  const row = {
    kb_id: kbId,
    name: name || `${knowledgeBaseName(kbId)} 课程`,
    created_at: now,
    updated_at: now,
  };
  return getCourse(insertRow('learning_courses', row))!;
}

/** Its texts have changed. */
export function touchCourse(id: number): void {
  updateRow('learning_courses', id, { updated_at: nowUnixSeconds() });
}

function knowledgeBaseName(id: number): string {
  const name = getDatabase().prepare('SELECT name FROM knowledge_bases WHERE id = ?').pluck().get(id);
  // An empty name falls back as well as a missing row.
  return (name as string | undefined) || '知识库';
}

/**
 * The condition becomes part of the SQL, so it must be a fixed text with one placeholder. Of
 * several matches the first row is taken, hence the ORDER BY id of the callers.
 */
function readCourse(condition: string, value: number): Course | null {
  const row = getDatabase().prepare(`SELECT * FROM learning_courses WHERE ${condition}`).get(value);
  if (!row) return null;
  const { created_at, updated_at, ...course } = row as CourseRow;
  return {
    ...course,
    created_at: unixSecondsToIso(created_at),
    updated_at: unixSecondsToIso(updated_at),
  };
}
