/**
 * How far the learner himself has come in a course. The goals, the list of lessons, the tutor's notes of earlier lessons and
 * the next lesson all follow from this. What an AI has attended in his place counts for nobody.
 */
import { type LessonHead, listLessonHeads } from '../db/course/lessons.ts';
import { listSegmentPlaces, mainSegmentId } from '../db/course/segments.ts';
import { listAttendedLessons } from '../db/practice/studyLog.ts';

interface CourseProgress {
  /** Lessons in which he has been, with the number of steps that he was taught there, where that is still known. */
  attended: ReadonlyMap<number, number | null>;
  /** Lessons that he has behind him. */
  taken: ReadonlySet<number>;
  /** What he still has to learn, in the order in which it comes: the next lesson first. */
  ahead: readonly number[];
}

export function courseProgress(courseId: number): CourseProgress {
  const lessons = listLessonHeads(courseId);
  const visits = listAttendedLessons(courseId);
  const days = new Map(visits.map(({ lesson_id, day }) => [lesson_id, day]));

  const documents = new Map(listSegmentPlaces(courseId).map(({ id, doc_id }) => [id, doc_id]));
  const documentOf = (lesson: LessonHead) => documents.get(mainSegmentId(lesson) ?? 0);
  const farthest = new Map(
    lessons.flatMap((lesson, place) => (days.has(lesson.id) ? [[documentOf(lesson), place] as const] : [])),
  );
  const [last] = visits;
  const isAhead = (lesson: LessonHead, place: number) => {
    const day = days.get(lesson.id);
    if (day != null) return day === '';
    // Whoever has gone on in a document doesn't want what he has left out before, unless he has come back for it.
    return lesson.id === last?.lesson_id || place >= (farthest.get(documentOf(lesson)) ?? 0);
  };
  const ahead = new Set(lessons.filter(isAhead).map(({ id }) => id));

  const here = visits.find(({ lesson_id, is_open }) => is_open && ahead.has(lesson_id)) ?? last;
  const order = lessons.map(({ id }) => id);
  const place = Math.max(0, order.indexOf(here?.lesson_id ?? 0));
  return {
    attended: new Map(visits.map(({ lesson_id, steps }) => [lesson_id, steps])),
    taken: new Set(visits.flatMap(({ lesson_id, day }) => (day ? lesson_id : []))),
    ahead: [...order.slice(place), ...order.slice(0, place)].filter((id) => ahead.has(id)),
  };
}
