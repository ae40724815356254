/** What a page sees and changes of the lessons of a course. */
import { broadcast } from '../base/events.ts';
import { getCourseByDoc } from '../db/course/courses.ts';
import { deleteLessonRow, getLesson, listLessonHeads, setLessonTitle } from '../db/course/lessons.ts';
import { getSegment, listSegmentPlaces } from '../db/course/segments.ts';
import { getDocument } from '../db/knowledge/documents.ts';
import type { LessonPlanView, LessonSummary, SourceText } from '../shared/records/learning.ts';
import { fencedDiagram } from './plan/diagram.ts';
import { orderedPlanSteps } from './plan/order.ts';
import { courseProgress } from './progress.ts';

export function listLessonSummaries(courseId: number): LessonSummary[] {
  const documents = new Map(listSegmentPlaces(courseId).map(({ id, doc_id }) => [id, doc_id]));
  const { taken, ahead } = courseProgress(courseId);
  return listLessonHeads(courseId).map(({ segment_refs, ...lesson }) => ({
    ...lesson,
    segment_count: segment_refs.length,
    doc_ids: [...new Set(segment_refs.flatMap(({ segment_id }) => documents.get(segment_id) ?? []))],
    is_taken: taken.has(lesson.id),
    is_next: ahead[0] === lesson.id,
  }));
}

export function lessonsForDoc(docId: number): LessonSummary[] {
  const course = getCourseByDoc(docId);
  const lessons = course ? listLessonSummaries(course.id) : [];
  return lessons.filter(({ doc_ids }) => doc_ids.includes(docId));
}

export function getLessonSource(lessonId: number): SourceText[] {
  const refs = getLesson(lessonId)?.segment_refs ?? [];
  const ids = new Set(refs.map(({ segment_id }) => segment_id));
  return [...ids].flatMap((id) => {
    const segment = getSegment(id);
    if (!segment) return [];
    const taught = refs.find(({ segment_id, role }) => segment_id === id && role !== 'context');
    // Of a deleted document nobody knows any more; most marks read well as text, too.
    const type = getDocument(segment.doc_id)?.file_type ?? 'md';
    return { ...segment, is_markdown: type === 'md', part: taught?.range_hint ?? null };
  });
}

/** Its steps stand in teaching order. */
export function getLessonPlanView(lessonId: number): LessonPlanView | null {
  const lesson = getLesson(lessonId);
  if (!lesson) return null;
  const { id: lesson_id, title, order_index, plan_status, lesson_plan } = lesson;
  const plan = lesson_plan && {
    ...lesson_plan,
    diagram: fencedDiagram(lesson_plan.diagram),
    steps: orderedPlanSteps(lesson_plan),
  };
  return { lesson_id, title, order_index, plan_status, plan };
}

export function renameLesson(lessonId: number, title: string): LessonSummary | null {
  const name = title.trim();
  if (name === '') throw new Error('标题不能空着');
  const lesson = getLesson(lessonId);
  if (!lesson) return null;
  setLessonTitle(lessonId, name);
  broadcast('schedule:changed', { course_id: lesson.course_id });
  return listLessonSummaries(lesson.course_id).find(({ id }) => id === lessonId)!;
}

export function deleteLesson(lessonId: number): void {
  const lesson = getLesson(lessonId);
  if (!lesson) return;
  deleteLessonRow(lessonId);
  broadcast('schedule:changed', { course_id: lesson.course_id });
}
