/** Turns the documents of a knowledge base into lessons, in the background. */
import { getDefaultProvider } from '../ai/providers.ts';
import { broadcast } from '../base/events.ts';
import { getCourseByKb, getOrCreateCourse } from '../db/course/courses.ts';
import { listLessonHeads } from '../db/course/lessons.ts';
import { listNewDocuments } from '../db/course/segments.ts';
import { failureMessage } from '../db/storageFailure.ts';
import { log } from '../shared/log.ts';
import type { Course, ScheduleProgress } from '../shared/records/learning.ts';
import { importCourseTexts, importProblems } from './courseTexts.ts';
import { divideNext } from './divider.ts';
import { undividedTexts } from './sequence.ts';

/** Each costs a call of the model. A longer course goes on when it is divided again. */
const MOST_STEPS = 200;

const coursesBeingDivided = new Set<number>();
/** By course, what has ended its last division too early. */
const failures = new Map<number, string>();

/** Answers at once; `schedule:changed` tells the end. */
export function startCourseDivision(kbId: number): ScheduleProgress {
  const course = getOrCreateCourse(kbId);
  if (coursesBeingDivided.has(course.id)) throw new Error('这门课正在划课，划完这一行会自己更新');
  // Without a model there is no use in starting.
  getDefaultProvider();
  coursesBeingDivided.add(course.id);
  failures.delete(course.id);
  divideCourse(course)
    .catch((error) => {
      log.error(`[IPC] course ${course.id} 划课没走完:`, error);
      failures.set(course.id, failureMessage(error));
    })
    .finally(() => {
      coursesBeingDivided.delete(course.id);
      broadcast('schedule:changed', { course_id: course.id });
    });
  return scheduleProgress(kbId);
}

async function divideCourse(course: Course): Promise<void> {
  await importCourseTexts(course);
  for (let step = 0; step < MOST_STEPS; step++) {
    if ((await divideNext(course.id)) === 0) break;
  }
  log.info(`[LearningController] course ${course.id} 划完，共 ${listLessonHeads(course.id).length} 节`);
}

export function scheduleProgress(kbId: number): ScheduleProgress {
  const course = getCourseByKb(kbId);
  const newDocuments = listNewDocuments(kbId);
  const unslicedDocs = newDocuments.length;
  if (!course) {
    return { courseId: null, lessons: 0, unslicedDocs, undividedSegments: 0, running: false, error: '' };
  }
  const running = coursesBeingDivided.has(course.id);
  return {
    courseId: course.id,
    lessons: listLessonHeads(course.id).length,
    unslicedDocs,
    undividedSegments: undividedTexts(course.id).size,
    running,
    error: running ? '' : [...importProblems(newDocuments), failures.get(course.id) ?? ''].join('\n').trim(),
  };
}
