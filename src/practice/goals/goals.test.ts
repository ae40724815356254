import { afterEach, beforeEach, expect, it } from 'vitest';
import { closeWindows, openWindow } from '../../ai/engine.fixture.ts';
import { addLesson, courseWithTexts } from '../../course/course.fixture.ts';
import { deleteLesson } from '../../course/lessons.ts';
import { getOrCreateCourse } from '../../db/course/courses.ts';
import { appendLessons } from '../../db/course/lessons.ts';
import { insertSegments, listSegmentPlaces } from '../../db/course/segments.ts';
import { getDatabase } from '../../db/index.ts';
import { insertDocument } from '../../db/knowledge/documents.ts';
import { listGoalCourses, listStudySlots } from '../../db/practice/goals.ts';
import { listStudyLog } from '../../db/practice/studyLog.ts';
import { getSession, insertSession, updateSession } from '../../db/sessions.ts';
import { useTemporaryDatabase } from '../../db/temporaryDatabase.fixture.ts';
import { formatDayKey } from '../../shared/days.ts';
import { markLessonDone, stopAttendanceScan, tick } from './attendance.ts';
import { addGoal, deleteGoal, setSlots } from './goals.ts';
import { overview } from './overview.ts';

useTemporaryDatabase();
let told: unknown[];
beforeEach(() => {
  told = [];
  openWindow((_, payload) => told.push(payload));
});
afterEach(() => {
  stopAttendanceScan();
  closeWindows();
});

const NOW = new Date(2026, 2, 10, 7);

function courseOf(count: number) {
  const { courseId, segments } = courseWithTexts(['光反应']);
  const lessons = Array.from({ length: count }, () => addLesson(courseId, [{ segment_id: segments[0]! }]).id);
  return { courseId, lessons };
}

const classOn = (course_id: number, current_lesson_id: number) =>
  insertSession({ course_id, current_lesson_id, current_segment_id: null, mindmap_id: null, agent_id: null });

function endClass(id: number, completedAt: Date | null): void {
  getDatabase()
    .prepare(`UPDATE learning_sessions SET status = 'completed', completed_at = ? WHERE id = ?`)
    .run(completedAt && completedAt.getTime() / 1000, id);
}

it('keeps the half hours of a day, and nothing else', () => {
  setSlots([47, 3, 3, 48, -1, 2.5, 'x']);
  expect(listStudySlots()).toEqual([3, 47]);
  expect(() => setSlots('3')).toThrow('时间段要一次给出，勾中哪些就交哪些格子');
  setSlots([]);
  expect(listStudySlots()).toEqual([]);
  expect(told).toEqual([{ slots: true }, { slots: true }]);
});

it('makes a course a goal once, when it has something to read', () => {
  const { courseId } = courseOf(1);
  expect(() => addGoal(99)).toThrow('这门课还没有可读的原文');
  expect(() => addGoal(`${courseId}`)).toThrow('课程的编号不对');
  addGoal(courseId);
  expect(() => addGoal(courseId)).toThrow('这门课已经是一个目标了');
  expect(listGoalCourses()).toMatchObject([{ id: courseId, segments: 1, lessons: 1, chosen: true }]);
  const { id } = overview({}, NOW).goals[0]!;
  deleteGoal(id);
  expect(() => deleteGoal(id)).toThrow('这个目标已经不在了');
  expect(told).toEqual([{ course_id: courseId }, { goal_id: id }]);
});

it('shows what was attended and what is still to come, month by month', () => {
  const { courseId, lessons } = courseOf(5);
  addGoal(courseId);
  setSlots([18, 19]);
  endClass(classOn(courseId, lessons[1]!).id, new Date(2026, 2, 9, 21));
  tick();
  const march = overview({}, NOW);
  // The first lesson was left out on the way to the second.
  expect(march.goals).toMatchObject([
    { lessons_total: 5, lessons_done: 2, minutes_left: 135, finish_day: '2026-03-12', undivided: false },
  ]);
  const days = march.weeks.flat();
  expect(days.filter((day) => day.lessons.length > 0)).toMatchObject([
    { day: '2026-03-09', lessons_left: 0, lessons: [{ lesson_id: lessons[1], done: true }] },
    { day: '2026-03-10', is_today: true, lessons: [{ lesson_id: lessons[2], done: false }] },
    { day: '2026-03-11', minutes_used: 45, rest_minutes: 15, minutes_available: 60 },
    { day: '2026-03-12' },
  ]);
  expect(march.summary).toEqual({
    lessons_left: 3,
    finish_day: '2026-03-12',
    review_cards: 0,
    lessons_done: 1,
  });
  const monthOf = (asked: object) =>
    overview(asked, NOW)
      .weeks.flat()
      .find((day) => day.in_month)?.day;
  expect([{ year: 26, month: 1 }, { month: 13 }, { year: 2027 }].map(monthOf)).toEqual([
    '0026-01-01',
    '2026-03-01',
    '2027-03-01',
  ]);
});

it('tells when all is learned only once every goal has a last day', () => {
  const { courseId } = courseOf(2);
  addGoal(courseId);
  setSlots([18, 19]);
  const finish = () => overview({}, NOW).summary.finish_day;
  expect(finish()).toBe('2026-03-11');

  const endless = getOrCreateCourse(2, '生物 课程').id;
  insertSegments(endless, 9, [{ chapter_index: 0, title: '呼吸', source_text: '呼吸' }]);
  const [segment] = listSegmentPlaces(endless);
  const segment_refs = [{ segment_id: segment!.id, role: 'main' as const, range_hint: '' }];
  const lesson = { title: '', goal: '', est_minutes: 0, segment_refs };
  appendLessons(endless, new Array(400).fill(lesson));
  addGoal(endless);
  expect(overview({}, NOW).goals).toMatchObject([{ finish_day: '2026-03-11' }, { finish_day: null }]);
  expect(finish()).toBeNull();
  deleteGoal(overview({}, NOW).goals[1]!.id);

  const file = { filepath: '', filename: '暗反应.txt', file_type: 'txt', file_size: 0 };
  const { id: docId } = insertDocument(1, file, '')!;
  insertSegments(courseId, docId, [{ chapter_index: 1, title: '暗反应', source_text: '暗反应' }]);
  expect(overview({}, NOW).goals).toMatchObject([{ finish_day: '2026-03-11', undivided: true }]);
  expect(finish()).toBeNull();
});

it('has as many weeks as the month needs', () => {
  const weeks = (year: number, month: number) => overview({ year, month }, NOW).weeks;
  expect([weeks(2026, 2), weeks(2026, 3), weeks(2026, 8)].map((grid) => grid.length)).toEqual([4, 5, 6]);
  expect(weeks(2026, 8)[0]!.map(({ day }) => day)).toEqual(
    expect.arrayContaining(['2026-07-26', '2026-08-01']),
  );
});

it('logs a lesson on the day when its class ended, unless an AI attended it', () => {
  const { courseId, lessons } = courseOf(4);
  addGoal(courseId);
  const yesterday = new Date(Date.now() - 86_400_000);
  endClass(classOn(courseId, lessons[0]!).id, yesterday);
  endClass(classOn(courseId, lessons[3]!).id, null);
  told = [];
  expect([tick(), tick()]).toEqual([1, 0]);
  expect(listStudyLog()).toMatchObject([{ lesson_id: lessons[0], day: formatDayKey(yesterday) }]);
  expect(told).toEqual([{ lessons: 1 }]);
  expect(overview().goals[0]!.lessons_done).toBe(1);
});

it('logs a lesson that was left for another one, but none that is gone', () => {
  const { courseId, lessons } = courseOf(3);
  const { id } = classOn(courseId, lessons[0]!);
  tick();
  updateSession(id, { current_lesson_id: lessons[1]! });
  expect([tick(), tick()]).toEqual([1, 0]);
  deleteLesson(lessons[1]!);
  expect(tick()).toBe(0);
  expect(listStudyLog().map(({ lesson_id }) => lesson_id)).toEqual([lessons[0]]);

  updateSession(id, { current_lesson_id: lessons[2]! });
  markLessonDone(getSession(id)!);
  markLessonDone(getSession(id)!);
  expect(told.filter((payload) => 'lesson_id' in (payload as object))).toEqual([{ lesson_id: lessons[2] }]);
});
