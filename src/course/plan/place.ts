import { MARKERS } from '../../ai/prompts/learning/markers.ts';
import { listLessons } from '../../db/course/lessons.ts';
import type { Lesson } from '../../shared/records/learning.ts';
import { courseProgress } from '../progress.ts';
import { orderedPlanSteps } from './order.ts';

/** Of a long course the nearest ones. */
const MOST_LESSONS = 30;

/**
 * The place of a lesson in its course, for whoever plans it: what it is to teach, and what the learner brings along. What
 * counts are the lessons in which he has been, and those from the one under way on: he will have been there by then.
 */
export function renderLessonPlace({ id, course_id, title, goal }: Lesson, underWay = id): string {
  const lessons = listLessons(course_id);
  const [from, here] = [underWay, id].map((lessonId) =>
    lessons.findIndex((lesson) => lesson.id === lessonId),
  );
  const { attended } = courseProgress(course_id);
  const isAhead = (lesson: Lesson) => lessons.indexOf(lesson) >= from!;
  const before = lessons
    .slice(0, here)
    .filter((lesson) => attended.has(lesson.id) || isAhead(lesson))
    .slice(-MOST_LESSONS);
  const known = before.map((lesson) => {
    const taught = isAhead(lesson) ? null : attended.get(lesson.id);
    const steps = orderedPlanSteps(lesson.lesson_plan).slice(0, taught ?? undefined);
    const terms = steps.flatMap(({ new_terms }) => new_terms);
    return terms.length > 0 ? `- ${lesson.title}：${terms.join('、')}` : `- ${lesson.title}`;
  });
  const example = before.map(({ lesson_plan }) => lesson_plan?.example).findLast(Boolean);
  return [
    `${MARKERS.lessonAtHand}${title}${goal && `\n目标：${goal}`}`,
    known.length > 0 && `${MARKERS.earlierLessons}（冒号后面是那一课教的术语）\n${known.join('\n')}`,
    example && `上一课的例子：${example}`,
  ]
    .filter(Boolean)
    .join('\n\n');
}
