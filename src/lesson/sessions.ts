/** Classes and the lessons that they teach. */
import { courseProgress } from '../course/progress.ts';
import { getCourse } from '../db/course/courses.ts';
import { getLesson, listLessonHeads } from '../db/course/lessons.ts';
import { mainSegment } from '../db/course/segments.ts';
import { changeMessages, getSession, insertSession, reopenSession, updateSession } from '../db/sessions.ts';
import { storeTogether } from '../db/storeTogether.ts';
import { noteAttendance } from '../practice/goals/attendance.ts';
import { type LearningSession, type Lesson, LOST_LESSON } from '../shared/records/learning.ts';

/** Without a lesson the course's first one is taught. An id that names none gives a class without a lesson. */
export function createSession(
  courseId: number,
  mindmapId: number | null = null,
  lessonId: number | null = null,
  agentId: number | null = null,
): LearningSession {
  if (!getCourse(courseId)) throw new Error('Course not found');
  const lesson = getLesson(lessonId ?? listLessonHeads(courseId)[0]?.id ?? 0);
  return insertSession({
    course_id: courseId,
    current_lesson_id: lesson?.id ?? null,
    current_segment_id: (lesson && mainSegment(lesson)?.id) ?? null,
    mindmap_id: mindmapId,
    agent_id: agentId,
  });
}

export function requireSession(id: number): LearningSession {
  const session = getSession(id);
  if (!session) throw new Error('Session not found');
  return session;
}

export function requireOpenSession(id: number): LearningSession {
  const session = requireSession(id);
  if (session.status === 'completed') throw new Error('会话已结束');
  return session;
}

/** The lesson of a class; when that was deleted, the one that has taken over its text. */
export function lessonOf({
  course_id,
  current_lesson_id,
  current_segment_id,
}: LearningSession): Lesson | null {
  const lesson = current_lesson_id === null ? null : getLesson(current_lesson_id);
  if (lesson || current_segment_id === null) return lesson;
  const successor = listLessonHeads(course_id).find(({ segment_refs }) =>
    segment_refs.some(({ segment_id }) => segment_id === current_segment_id),
  );
  return successor ? getLesson(successor.id) : null;
}

/** A class that has lost its lesson begins the one that comes next for the learner. Null when the course has none. */
export function bindLesson(session: LearningSession): Lesson | null {
  const lesson = lessonOf(session) ?? nextLesson(session.course_id);
  if (!lesson || lesson.id === session.current_lesson_id) return lesson;
  storeTogether(() => {
    changeMessages(session.id, (stored) => stored.map((message) => ({ ...message, step: LOST_LESSON })));
    updateSession(session.id, {
      current_lesson_id: lesson.id,
      current_segment_id: mainSegment(lesson)?.id ?? null,
      current_step_index: 0,
    });
  });
  return lesson;
}

function nextLesson(courseId: number): Lesson | null {
  const id = courseProgress(courseId).ahead[0] ?? listLessonHeads(courseId)[0]?.id;
  return id === undefined ? null : getLesson(id);
}

/** The learner comes back to a class that was over. */
export function reopenClass(session: LearningSession): void {
  reopenSession(session.id);
  noteAttendance(session);
}
