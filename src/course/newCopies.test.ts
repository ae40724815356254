import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Engine, startEngine } from '../ai/engine.fixture.ts';
import { getOrCreateCourse } from '../db/course/courses.ts';
import { getLesson, listLessonHeads, setLessonTexts } from '../db/course/lessons.ts';
import { getSegment, insertSegments, listSegmentPlaces } from '../db/course/segments.ts';
import { insertKnowledgeBase } from '../db/knowledge/bases.ts';
import { deleteDocumentRow, insertDocument, setChunkCount } from '../db/knowledge/documents.ts';
import { getSession, insertSession } from '../db/sessions.ts';
import { kbHandlers } from '../host/channels/kb.ts';
import { useTemporaryFolder } from '../kb/library.fixture.ts';
import type { SegmentRef } from '../shared/records/learning.ts';
import { addLesson } from './course.fixture.ts';
import { scheduleProgress, startCourseDivision } from './division.ts';
import { lessonsForDoc, listLessonSummaries } from './lessons.ts';
import { healDoubledCourses } from './newCopies.ts';

const folder = useTemporaryFolder();
let engine: Engine;
let kbId: number;
let courseId: number;
beforeEach(async () => {
  engine = await startEngine();
  engine.provider('ok');
  // Each chapter becomes a lesson.
  engine.model.answer = () => '抱歉，我不会排课。';
  kbId = insertKnowledgeBase('植物', '', '').id;
  courseId = getOrCreateCourse(kbId).id;
});
afterEach(() => engine.close());

const CHAPTERS = ['光', '糖', '水', '叶'];
const textOf = (chapter: string, mistakes = 0) =>
  Array.from({ length: 40 }, (_, at) => `${chapter}的第${at}句话${at < mistakes ? '写错了' : '讲完了'}`).join(
    '。',
  );

async function bringIn(filename: string, chapters: readonly string[]): Promise<number> {
  const filepath = join(folder(), filename);
  writeFileSync(
    filepath,
    chapters.map((name, at) => `第 ${at + 1} 章 ${name}\n${textOf(name)}`).join('\n\n'),
  );
  const { id } = insertDocument(kbId, { filepath, filename, file_type: 'txt', file_size: 0 }, filename)!;
  setChunkCount(id, 1);
  startCourseDivision(kbId);
  while (scheduleProgress(kbId).running) await new Promise((resolve) => setTimeout(resolve, 10));
  return id;
}

/** The course of a book with mistakes that was deleted since. */
function oldCopy(...lessons: { chapters: readonly string[]; more?: Partial<SegmentRef> }[]): number[] {
  const texts = CHAPTERS.map((name, chapter_index) => ({
    chapter_index,
    title: `第 ${chapter_index + 1} 章 ${name}`,
    source_text: textOf(name, 5),
  }));
  insertSegments(courseId, 999, texts);
  const lost = listSegmentPlaces(courseId).filter(({ is_lost }) => is_lost);
  return lessons.map(({ chapters, more }) => {
    const refs = chapters.map((name) => ({ segment_id: lost[CHAPTERS.indexOf(name)]!.id, ...more }));
    return addLesson(courseId, refs, { title: `旧课 ${chapters.join('和')}` }).id;
  });
}

const begin = (lessonId: number) =>
  insertSession({
    course_id: courseId,
    current_lesson_id: lessonId,
    current_segment_id: getLesson(lessonId)!.segment_refs[0]!.segment_id,
    mindmap_id: null,
    agent_id: null,
  });
const titles = () => listLessonHeads(courseId).map(({ title }) => title);

it('teaches a corrected copy in place of the deleted book, and goes on with what was begun', async () => {
  const lessons = CHAPTERS.map((name) => ({ chapters: [name] }));
  const [first, second] = oldCopy(...lessons);
  const classes = [begin(first!), begin(second!)];
  const docId = await bringIn('订正.txt', CHAPTERS);
  expect(titles()).toEqual(['旧课 光', '旧课 糖', '第 3 章 水', '第 4 章 叶']);
  expect(listLessonSummaries(courseId).flatMap(({ doc_ids }) => doc_ids)).toEqual(Array(4).fill(docId));
  expect(listSegmentPlaces(courseId)).toHaveLength(4);
  for (const { id } of classes) {
    expect(getSegment(getSession(id)!.current_segment_id!)!.source_text).not.toContain('写错了');
  }
});

it('keeps lessons together that share a text, of which a part was taught', async () => {
  const more = { role: 'part', range_hint: '一节' } as const;
  const [first] = oldCopy({ chapters: ['光'], more }, { chapters: ['光', '糖'], more }, { chapters: ['水'] });
  begin(first!);
  await bringIn('订正.txt', CHAPTERS);
  expect(titles()).toEqual(['旧课 光', '旧课 光和糖', '第 3 章 水', '第 4 章 叶']);
});

it('teaches the new copy alone also when the old one is deleted after it was divided', async () => {
  const old = await bringIn('初稿.txt', CHAPTERS);
  const [first] = listLessonHeads(courseId);
  begin(first!.id);
  const docId = await bringIn('订正.txt', CHAPTERS);
  expect(titles()).toHaveLength(8);
  await kbHandlers['kb:deleteDocument'](old);
  expect(listLessonSummaries(courseId).map(({ id, doc_ids }) => [id === first!.id, ...doc_ids])).toEqual(
    CHAPTERS.map((_, place) => [place === 0, docId]),
  );
});

it('teaches nothing twice when the old one is deleted while the new copy is divided', async () => {
  const old = await bringIn('初稿.txt', CHAPTERS);
  begin(listLessonHeads(courseId)[0]!.id);
  engine.model.answer = async () => {
    await kbHandlers['kb:deleteDocument'](old);
    return '抱歉，我不会排课。';
  };
  await bringIn('订正.txt', CHAPTERS);
  expect(titles()).toEqual(['第 1 章 光', '第 2 章 糖', '第 3 章 水', '第 4 章 叶']);
});

it('heals a course that holds both copies, and leaves alone what has none', async () => {
  await bringIn('订正.txt', CHAPTERS);
  const [, second] = oldCopy(...CHAPTERS.map((name) => ({ chapters: [name] })));
  begin(second!);
  healDoubledCourses();
  expect(titles()).toEqual(['第 1 章 光', '旧课 糖', '第 3 章 水', '第 4 章 叶']);

  const docId = await bringIn('别的书.txt', ['土', '根']);
  deleteDocumentRow(docId);
  const before = titles();
  expect(before).toHaveLength(6);
  healDoubledCourses();
  expect(titles()).toEqual(before);
});

it('keeps the lessons of a deleted book when another book comes in', async () => {
  const docId = await bringIn('光合作用.txt', CHAPTERS);
  await kbHandlers['kb:deleteDocument'](docId);
  expect(titles()).toHaveLength(4);
  await bringIn('别的书.txt', ['土', '根']);
  expect(titles()).toHaveLength(6);
});

it('keeps them also when the other book has a chapter in common with it', async () => {
  const docId = await bringIn('光合作用.txt', CHAPTERS);
  await kbHandlers['kb:deleteDocument'](docId);
  await bringIn('别的书.txt', ['土', '根', '水']);
  expect(titles().slice(-4)).toEqual(CHAPTERS.map((name, at) => `第 ${at + 1} 章 ${name}`));
});

it('has each text once in a lesson of two copies, of which one is deleted, and where there is a third', async () => {
  const docId = await bringIn('订正.txt', CHAPTERS);
  const [present] = listLessonHeads(courseId);
  await bringIn('再订正.txt', CHAPTERS);
  const [first] = oldCopy({ chapters: ['光'] });
  setLessonTexts(first!, [...getLesson(first!)!.segment_refs, ...present!.segment_refs]);
  begin(first!);
  healDoubledCourses();
  expect(lessonsForDoc(docId).map(({ title, segment_count }) => [title, segment_count])).toEqual([
    ['旧课 光', 1],
    ['第 2 章 糖', 1],
    ['第 3 章 水', 1],
    ['第 4 章 叶', 1],
  ]);
});
