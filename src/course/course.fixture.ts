/** For tests: a course with texts, on the empty database of the test. */
import { getOrCreateCourse } from '../db/course/courses.ts';
import { appendLessons, type LessonInput, listLessons } from '../db/course/lessons.ts';
import { insertSegments, listSegmentPlaces } from '../db/course/segments.ts';
import type { Lesson, SegmentRef } from '../shared/records/learning.ts';

/** Answers the ids of its segments, which are named and filled by the texts given, one document for each list. */
export function courseWithTexts(...documents: string[][]): { courseId: number; segments: number[] } {
  const courseId = getOrCreateCourse(1, '光合作用 课程').id;
  for (const [index, texts] of documents.entries()) {
    const segments = texts.map((text, chapter_index) => ({
      chapter_index,
      title: text,
      source_text: `${text}的原文`,
    }));
    insertSegments(courseId, index + 1, segments);
  }
  return { courseId, segments: listSegmentPlaces(courseId).map(({ id }) => id) };
}

export function addLesson(
  courseId: number,
  refs: Partial<SegmentRef>[],
  more: Partial<LessonInput> = {},
): Lesson {
  const segment_refs = refs.map((ref) => ({ segment_id: 0, role: 'main' as const, range_hint: '', ...ref }));
  appendLessons(courseId, [{ title: '水从哪里来', goal: '', est_minutes: 0, segment_refs, ...more }]);
  return listLessons(courseId).at(-1)!;
}
