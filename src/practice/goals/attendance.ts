import { broadcast } from '../../base/events.ts';
import { logStudiedLesson } from '../../db/studyLog.ts';
import { todayDayKey } from '../../shared/days.ts';
import type { LearningSession } from '../../shared/records/learning.ts';

/** The learner has attended the lesson of a class today. */
export function markLessonDone({ course_id, current_lesson_id }: LearningSession): void {
  if (current_lesson_id === null) return;
  if (logStudiedLesson(course_id, current_lesson_id, todayDayKey())) {
    broadcast('schedule:changed', { lesson_id: current_lesson_id });
  }
}
