/** The place of lessons in their course, which follows the order of the documents. */
import { broadcast } from '../base/events.ts';
import { getCourseByKb } from '../db/course/courses.ts';
import { type LessonHead, listLessonHeads, orderLessons } from '../db/course/lessons.ts';
import { listSegmentPlaces } from '../db/course/segments.ts';
import { log } from '../shared/log.ts';
import type { SegmentRef } from '../shared/records/learning.ts';

/** To be called when the documents of a base have changed their places. */
export function followDocumentOrder(kbId: number): void {
  const course = getCourseByKb(kbId);
  if (!course) return;
  resequenceLessonsByDocOrder(course.id);
  broadcast('schedule:changed', { course_id: course.id });
}

/** A lesson stands where the first of its texts stands. */
function placesIn(courseId: number): (texts: readonly Pick<SegmentRef, 'segment_id'>[]) => number {
  const places = new Map(listSegmentPlaces(courseId).map(({ id }, place) => [id, place]));
  return (texts) =>
    Math.min(places.size, ...texts.map(({ segment_id }) => places.get(segment_id) ?? places.size));
}

/** All lessons, as they lead to a text: those that come before it are the last. */
export function lessonsUpTo(courseId: number, segment_id: number): LessonHead[] {
  const placeOf = placesIn(courseId);
  const isBefore = ({ segment_refs }: LessonHead) => placeOf(segment_refs) < placeOf([{ segment_id }]);
  return listLessonHeads(courseId).toSorted((a, b) => Number(isBefore(a)) - Number(isBefore(b)));
}

export function resequenceLessonsByDocOrder(courseId: number): void {
  const placeOf = placesIn(courseId);
  const lessons = listLessonHeads(courseId).toSorted(
    (a, b) => placeOf(a.segment_refs) - placeOf(b.segment_refs),
  );
  if (lessons.every(({ order_index }, index) => order_index === index)) return;
  orderLessons(lessons.map(({ id }) => id));
  log.info(`[LearningService] course ${courseId}: 按文档顺序重排了 ${lessons.length} 节课的序号`);
}

/** The texts that no lesson uses, in whatever role. Nobody wants lessons of a book that he has deleted. */
export function undividedTexts(courseId: number): Set<number> {
  const used = new Set(
    listLessonHeads(courseId).flatMap(({ segment_refs }) => segment_refs.map(({ segment_id }) => segment_id)),
  );
  return new Set(
    listSegmentPlaces(courseId).flatMap(({ id, is_lost }) => (is_lost || used.has(id) ? [] : id)),
  );
}
