/** Keeps the log of the lessons that the learner has attended: those that he has ended, and those that he has left. */
import { broadcast } from '../../base/events.ts';
import {
  listClassLessons,
  listUnloggedLessons,
  logStudiedLesson,
  reopenStudiedLesson,
} from '../../db/practice/studyLog.ts';
import { markAttended } from '../../db/sessions.ts';
import { formatDayKey, todayDayKey } from '../../shared/days.ts';
import { log } from '../../shared/log.ts';
import type { LearningSession } from '../../shared/records/learning.ts';

const SCAN_INTERVAL_MS = 60_000;

/** By class, the lesson that it was on at the last look. */
let lessonsSeen = new Map<number, number | null>();
let timer: NodeJS.Timeout | undefined;

/** The learner himself takes part in a class. A lesson that he had ended too early is in his plan again. */
export function noteAttendance({ id, course_id, current_lesson_id, attended_at }: LearningSession): void {
  markAttended(id);
  const isAgain = current_lesson_id !== null && reopenStudiedLesson(current_lesson_id);
  if (isAgain || attended_at === null) broadcast('schedule:changed', { course_id });
}

/** The learner has attended the lesson of a class today. */
export function markLessonDone({ course_id, current_lesson_id }: LearningSession): void {
  if (current_lesson_id === null) return;
  if (logStudiedLesson(course_id, current_lesson_id, todayDayKey())) {
    broadcast('schedule:changed', { lesson_id: current_lesson_id });
  }
}

export function startAttendanceScan(): void {
  const scan = (when: string) => {
    try {
      tick();
    } catch (error) {
      log.error(`[StudyGoalService] ${when}扫描失败:`, error);
    }
  };
  scan('开机');
  timer ??= setInterval(scan, SCAN_INTERVAL_MS, '定时');
}

export function stopAttendanceScan(): void {
  clearInterval(timer);
  timer = undefined;
  lessonsSeen.clear();
}

/** Logs what no class has reported, such as the lessons of earlier versions; answers how many there were. */
export function tick(): number {
  const classes = listClassLessons();
  const left = classes.flatMap(({ id, course_id, lesson_id }) => {
    const before = lessonsSeen.get(id);
    return before && before !== lesson_id ? [{ course_id, lesson_id: before, day: todayDayKey() }] : [];
  });
  lessonsSeen = new Map(classes.map(({ id, lesson_id }) => [id, lesson_id]));
  const ended = listUnloggedLessons().map(({ completed_at, ...lesson }) => ({
    ...lesson,
    day: formatDayKey(new Date(completed_at * 1000)),
  }));
  const logged = [...left, ...ended].filter((each) =>
    logStudiedLesson(each.course_id, each.lesson_id, each.day),
  );
  if (logged.length > 0) {
    log.info(`[StudyGoalService] 补记 ${logged.length} 节已下课的课`);
    broadcast('schedule:changed', { lessons: logged.length });
  }
  return logged.length;
}
