/**
 * A corrected copy of a book takes the place of the old one, which was deleted: the lessons that were begun go on with its
 * text, and all others go with the old text, so that the new one can be divided in their place.
 */
import { broadcast } from '../base/events.ts';
import {
  deleteLessonRow,
  type LessonHead,
  listLessonHeads,
  setLessonPlanStatus,
  setLessonTexts,
} from '../db/course/lessons.ts';
import {
  deleteSegment,
  getSegment,
  listNamesakes,
  listSegmentPlaces,
  replaceSegment,
} from '../db/course/segments.ts';
import { listAttendedLessons, listClassLessons } from '../db/practice/studyLog.ts';
import { storeTogether } from '../db/storeTogether.ts';
import { log } from '../shared/log.ts';
import { sentencesOf } from './sentences.ts';
import { resequenceLessonsByDocOrder } from './sequence.ts';

/** Whoever deletes the old copy last has both in his course until then, and so has everybody from earlier versions. */
export function healDoubledCourses(): void {
  try {
    const namesakes = listNamesakes();
    for (const course_id of new Set(namesakes.map((text) => text.course_id))) {
      // Different books have sections of the same name too, and to compare all texts of a course takes seconds.
      const own = namesakes.filter((text) => text.course_id === course_id);
      const alike = new Set([...findCopies(own)].flatMap(([id, copies]) => [id, ...copies]));
      const books = new Set(own.flatMap(({ id, doc_id }) => (alike.has(id) ? doc_id : [])));
      if (replaceLostTexts(course_id, books)) broadcast('schedule:changed', { course_id });
    }
  } catch (error) {
    log.error('[LearningService] 划重了的课没理好，照旧列着:', error);
  }
}

/**
 * To be called when the text of a new document has come into a course. False when that is no copy of a deleted one. Only the
 * documents given are looked at, if any are.
 */
export function replaceLostTexts(courseId: number, documents?: ReadonlySet<number>): boolean {
  const places = listSegmentPlaces(courseId).filter(({ doc_id }) => documents?.has(doc_id) ?? true);
  const found = findCopiedBooks(places);
  if (found.size === 0) return false;
  const replaced = new Set(places.flatMap(({ id, doc_id }) => (found.has(id) ? doc_id : [])));
  const lost = new Set(places.flatMap(({ id, doc_id }) => (replaced.has(doc_id) ? id : [])));
  storeTogether(() => {
    const lessons = listLessonHeads(courseId);
    const begun = begunLessons(courseId);
    const staying = withCompany(lessons, (lesson) => begun.has(lesson.id) || !usesOnly(lesson, lost));
    const kept = new Set(staying.flatMap(textsOf));
    const copies = new Map([...found].filter(([id]) => kept.has(id)));
    const taken = new Set([...copies.values()].flat());
    const goesOn = (lesson: LessonHead) => textsOf(lesson).some((id) => copies.has(id));
    const isDouble = (lesson: LessonHead) =>
      !begun.has(lesson.id) && !goesOn(lesson) && usesOnly(lesson, taken);

    const left = staying.filter((lesson) => !isDouble(lesson));
    for (const lesson of lessons) if (!left.includes(lesson)) deleteLessonRow(lesson.id);
    for (const { id, segment_refs } of left.filter(goesOn)) {
      const refs = segment_refs.flatMap((ref) =>
        (copies.get(ref.segment_id) ?? [ref.segment_id]).map((segment_id) => ({ ...ref, segment_id })),
      );
      // It may have been made of both copies.
      const byText = new Map(refs.map((ref) => [`${ref.segment_id} ${ref.range_hint}`, ref]));
      setLessonTexts(id, [...byText.values()]);
      if (!begun.has(id)) setLessonPlanStatus(id, 'pending');
    }
    for (const [id, [copy]] of copies) replaceSegment(id, copy!);
    const used = new Set(listLessonHeads(courseId).flatMap(textsOf));
    for (const id of lost) if (!used.has(id)) deleteSegment(id);
    resequenceLessonsByDocOrder(courseId);
    log.info(
      `[LearningService] course ${courseId}: 旧文档已删，${lessons.length} 节课里留下 ${left.length} 节`,
    );
  });
  return true;
}

type Places = ReturnType<typeof listSegmentPlaces>;

const textsOf = ({ segment_refs }: LessonHead) => segment_refs.map(({ segment_id }) => segment_id);
const usesOnly = (lesson: LessonHead, texts: ReadonlySet<number>) =>
  lesson.segment_refs.length > 0 && textsOf(lesson).every((id) => texts.has(id));

/** By whomever. */
function begunLessons(courseId: number): Set<number | null> {
  const held = listClassLessons().filter(({ course_id }) => course_id === courseId);
  return new Set([...held, ...listAttendedLessons(courseId)].map(({ lesson_id }) => lesson_id));
}

/** A text counts as divided when any lesson uses it: where one stays, the others on the same text do too. */
function withCompany(lessons: readonly LessonHead[], stays: (lesson: LessonHead) => boolean): LessonHead[] {
  const staying = lessons.filter(stays);
  for (const lesson of staying) {
    const texts = textsOf(lesson);
    const company = lessons.filter((each) => textsOf(each).some((id) => texts.includes(id)));
    staying.push(...company.filter((each) => !staying.includes(each)));
  }
  return staying;
}

/** Different books can have an appendix in common: only of one whose texts are mostly found there is a copy. */
function findCopiedBooks(places: Places): Map<number, number[]> {
  const copies = findCopies(places);
  const balance = new Map<number, number>();
  for (const { id, doc_id } of places)
    balance.set(doc_id, (balance.get(doc_id) ?? 0) + (copies.has(id) ? 1 : -1));
  for (const { id, doc_id } of places) if (balance.get(doc_id)! <= 0) copies.delete(id);
  return copies;
}

/** For each text of a deleted document those of a present one that say most of the same, each text being read once. */
function findCopies(places: Places): Map<number, number[]> {
  const copies = new Map<number, number[]>();
  const lost = places.filter(({ is_lost }) => is_lost);
  if (lost.length === 0) return copies;
  const saidIn = new Map<string, number[]>();
  for (const { id } of lost)
    for (const sentence of new Set(sentencesIn(id)))
      saidIn.set(sentence, [...(saidIn.get(sentence) ?? []), id]);
  const bookOf = new Map(places.map(({ id, doc_id }) => [id, doc_id]));
  for (const { id, doc_id, is_lost } of places) {
    if (is_lost) continue;
    const sentences = sentencesIn(id);
    const shared = new Map<number, number>();
    for (const lostId of sentences.flatMap((sentence) => saidIn.get(sentence) ?? []))
      shared.set(lostId, (shared.get(lostId) ?? 0) + 1);
    for (const [lostId, count] of shared) {
      const found = copies.get(lostId) ?? [];
      // Of two new copies one is enough, or their text would be taught twice in one lesson.
      const isOther = found.some((copy) => bookOf.get(copy) !== doc_id);
      if (count > sentences.length / 2 && !isOther) copies.set(lostId, [...found, id]);
    }
  }
  return copies;
}

const sentencesIn = (id: number) => sentencesOf(getSegment(id)?.source_text ?? '');
