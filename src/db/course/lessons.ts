/** The lessons of a course, always in teaching order. */
import { log } from '../../shared/log.ts';
import { isRecord } from '../../shared/looseValues.ts';
import type { Lesson, LessonPlan, PlanStatus, SegmentRef } from '../../shared/records/learning.ts';
import { getDatabase } from '../index.ts';
import { storeTogether } from '../storeTogether.ts';
import { nowUnixSeconds, unixSecondsToIso } from '../time.ts';
import { updateRow } from '../writeRows.ts';

export type LessonInput = Pick<Lesson, 'title' | 'goal' | 'est_minutes' | 'segment_refs'>;

/** A lesson without its plan, for lists. */
export type LessonHead = Pick<
  Lesson,
  | 'id'
  | 'course_id'
  | 'order_index'
  | 'title'
  | 'goal'
  | 'segment_refs'
  | 'plan_status'
  | 'plan_rounds'
  | 'planned_at'
>;

/**
 * As stored: segment_refs and lesson_plan are JSON text, and times are Unix seconds.
 */
type HeadRow = Omit<LessonHead, 'segment_refs'> & { segment_refs: string };
type LessonRow = HeadRow & {
  est_minutes: number;
  lesson_plan: string;
  plan_error: string;
  created_at: number;
  updated_at: number;
};

/**
 * A planned_at of 0 is read as null, so callers needn't know of the 0.
 */
const HEAD = `id, course_id, order_index, title, goal, segment_refs, plan_status, plan_rounds,
  NULLIF(planned_at, 0) AS planned_at`;
const LESSON = `${HEAD}, est_minutes, lesson_plan, plan_error, created_at, updated_at`;

export function listLessonHeads(courseId: number): LessonHead[] {
  return (readLessons(HEAD, courseId) as HeadRow[]).map(withRefs);
}

export function listLessons(courseId: number): Lesson[] {
  return (readLessons(LESSON, courseId) as LessonRow[]).map(toLesson);
}

/** By lesson, the steps of its plan; 0 without one. */
export function countPlanSteps(courseId: number): Map<number, number> {
  // json_array_length fails on malformed JSON, and one damaged plan would then fail the whole
  // query; json_valid keeps it out. Missing steps give NULL, which COALESCE turns into 0. A plan
  // with three steps gives the pair [id, 3], and raw() returns rows as such arrays, ready for the
  // Map.
  const rows = getDatabase()
    .prepare(
      `SELECT id, CASE WHEN json_valid(lesson_plan) THEN COALESCE(json_array_length(lesson_plan, '$.steps'), 0) ELSE 0 END
       FROM learning_lessons WHERE course_id = ?`,
    )
    .raw()
    .all(courseId);
  return new Map(rows as [number, number][]);
}

export function getLesson(id: number): Lesson | null {
  const row = getDatabase().prepare(`SELECT ${LESSON} FROM learning_lessons WHERE id = ?`).get(id);
  return row ? toLesson(row as LessonRow) : null;
}

/** Behind all other lessons of the course. */
export function appendLessons(courseId: number, lessons: readonly LessonInput[]): void {
  const database = getDatabase();
  const now = nowUnixSeconds();
  // The subquery runs anew for each insert and sees the lessons added just before. In a course
  // numbered 0, 1, 4 two new lessons get 5 and 6; in an empty one they get 0 and 1. Gaps aren't
  // filled.
  const insert = database.prepare(
    `INSERT INTO learning_lessons
       (course_id, order_index, title, goal, est_minutes, segment_refs, created_at, updated_at)
     VALUES (@courseId, (SELECT COALESCE(MAX(order_index) + 1, 0) FROM learning_lessons WHERE course_id = @courseId),
       @title, @goal, @est_minutes, @segment_refs, @now, @now)`,
  );
  storeTogether(() => {
    for (const lesson of lessons) {
      // segment_refs must come after the spread: its text replaces the array, which SQLite can't
      // bind.
      insert.run({ ...lesson, segment_refs: JSON.stringify(lesson.segment_refs), courseId, now });
    }
  });
}

/** Numbers the lessons from 0 in the order given. */
export function orderLessons(ids: readonly number[]): void {
  const database = getDatabase();
  const write = database.prepare('UPDATE learning_lessons SET order_index = ? WHERE id = ?');
  storeTogether(() => {
    // A lesson left out of ids keeps its old number and may then share it with another, so pass
    // all lessons of the course.
    for (const [place, id] of ids.entries()) write.run(place, id);
  });
}

export function setLessonTitle(id: number, title: string): void {
  updateRow('learning_lessons', id, { title, updated_at: nowUnixSeconds() });
}

export function setLessonTexts(id: number, refs: readonly SegmentRef[]): void {
  updateRow('learning_lessons', id, { segment_refs: JSON.stringify(refs), updated_at: nowUnixSeconds() });
}

/**
 * Without plan_error an earlier complaint is wiped. The stored plan itself stays untouched.
 */
export function setLessonPlanStatus(id: number, plan_status: PlanStatus, plan_error = ''): void {
  updateRow('learning_lessons', id, { plan_status, plan_error, updated_at: nowUnixSeconds() });
}

/** `plan_error` tells what the plan still lacks. */
export function saveLessonPlan(id: number, plan: LessonPlan, plan_error = ''): void {
  const now = nowUnixSeconds();
  // Plan and status go in one update, so 'ready' never appears before its plan. A plan can be
  // ready and still carry a plan_error.
  updateRow('learning_lessons', id, {
    lesson_plan: JSON.stringify(plan),
    plan_status: 'ready',
    plan_rounds: 1,
    plan_error,
    planned_at: now,
    updated_at: now,
  });
}

/** What a program that ended was still planning. Answers how many there were. */
export function resetUnfinishedPlans(): number {
  // Nothing here tells an abandoned plan from one in progress, so call this only while no planning
  // is running. A plan text already stored is kept.
  return getDatabase()
    .prepare(
      `UPDATE learning_lessons SET plan_status = 'pending', updated_at = ?
       WHERE plan_status IN ('drafting', 'reviewing')`,
    )
    .run(nowUnixSeconds()).changes;
}

/** Its classes and cards stay, without a lesson; its texts wait for a new one. */
export function deleteLessonRow(id: number): void {
  const database = getDatabase();
  // The references go first, so that no row points to a deleted lesson at any step. The other
  // lessons keep their numbers: deleting 1 from 0, 1, 2 leaves 0, 2.
  storeTogether(() => {
    database
      .prepare('UPDATE learning_sessions SET current_lesson_id = NULL WHERE current_lesson_id = ?')
      .run(id);
    database.prepare('UPDATE flashcards SET lesson_id = NULL WHERE lesson_id = ?').run(id);
    database.prepare('DELETE FROM study_log WHERE lesson_id = ?').run(id);
    database.prepare('DELETE FROM learning_lessons WHERE id = ?').run(id);
  });
}

/**
 * The id settles the order of lessons that share an order_index.
 */
function readLessons(columns: string, courseId: number): unknown[] {
  return getDatabase()
    .prepare(`SELECT ${columns} FROM learning_lessons WHERE course_id = ? ORDER BY order_index, id`)
    .all(courseId);
}

function toLesson(row: LessonRow): Lesson {
  return {
    ...withRefs(row),
    lesson_plan: readPlan(row),
    created_at: unixSecondsToIso(row.created_at),
    updated_at: unixSecondsToIso(row.updated_at),
  };
}

/**
 * Anything but a JSON array becomes an empty list, so callers can loop without a check. The items
 * themselves aren't checked.
 */
function withRefs<Row extends HeadRow>(row: Row): Omit<Row, 'segment_refs'> & { segment_refs: SegmentRef[] } {
  const refs = readJson(row.segment_refs, `lesson ${row.id} 的 segment_refs 解析失败:`);
  return { ...row, segment_refs: Array.isArray(refs) ? (refs as SegmentRef[]) : [] };
}

function readPlan({ id, lesson_plan }: LessonRow): LessonPlan | null {
  // Blank text means there is no plan yet; leaving here keeps it from being logged as damaged.
  if (lesson_plan.trim() === '') return null;
  const plan = readJson(lesson_plan, `lesson ${id} 的教案 JSON 解析失败，按未备课处理:`);
  // Only an object with a steps array counts as a plan. An empty array passes, while JSON of
  // another shape gives null without a log entry.
  return isRecord(plan) && Array.isArray(plan.steps) ? (plan as unknown as LessonPlan) : null;
}

/** One damaged field must not hide the whole course. */
function readJson(text: string, complaint: string): unknown {
  try {
    return JSON.parse(text);
  } catch (error) {
    // The null returned after logging fails the shape checks of both callers, which then fall back
    // to an empty list or to no plan.
    log.error(`[LearningService] ${complaint}`, error);
    return null;
  }
}
