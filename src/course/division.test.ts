/*
 * Runs the division of a course from documents on disk to ordered lessons, with a real database
 * and a model server that the test controls. Each test writes text files, starts a division and
 * waits for the event that ends it, then compares the progress, the lessons and what the model was
 * asked. The engine and the knowledge base are made anew before each test, so ids start from 1 and
 * tests may count requests from zero. Unless a test sets another answer, the model replies with
 * prose that cannot be used.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Engine, startEngine } from '../ai/engine.fixture.ts';
import { getCourse, getOrCreateCourse } from '../db/course/courses.ts';
import { getLesson } from '../db/course/lessons.ts';
import { insertSegments, listSegmentPlaces } from '../db/course/segments.ts';
import { getDatabase } from '../db/index.ts';
import { insertKnowledgeBase } from '../db/knowledge/bases.ts';
import {
  deleteDocumentRow,
  insertDocument,
  reorderDocuments,
  setChunkCount,
} from '../db/knowledge/documents.ts';
import { useTemporaryFolder } from '../kb/library.fixture.ts';
import { addLesson } from './course.fixture.ts';
import { scheduleProgress, startCourseDivision } from './division.ts';
import { deleteLesson, lessonsForDoc, listLessonSummaries } from './lessons.ts';
import { followDocumentOrder } from './sequence.ts';

const folder = useTemporaryFolder();
let engine: Engine;
let kbId: number;
beforeEach(async () => {
  engine = await startEngine();
  engine.provider('ok');
  // Prose instead of lessons makes the divider fall back to one lesson for the first segment of
  // each window.
  engine.model.answer = () => '抱歉，我不会排课。';
  kbId = insertKnowledgeBase('植物', '', '').id;
});
afterEach(() => engine.close());

/** As if it had been uploaded and read. */
function addDocument(filename: string, text: string | null): number {
  // With null as text the row points to a path where no file was written, so reading it fails.
  const filepath = join(folder(), filename);
  if (text !== null) writeFileSync(filepath, text);
  const file = { filepath, filename, file_type: 'txt', file_size: 0 };
  const { id } = insertDocument(kbId, file, filename)!;
  setChunkCount(id, 1);
  return id;
}

async function divide() {
  // Events are counted before the start, or the end of an earlier division in the same test would
  // end this wait at once.
  const before = engine.events.length;
  expect(startCourseDivision(kbId)).toMatchObject({ running: true, error: '' });
  const ended = () => engine.events.slice(before).some(({ event }) => event === 'schedule:changed');
  while (!ended()) await new Promise((resolve) => setTimeout(resolve, 10));
  return scheduleProgress(kbId);
}

/**
 * Each title stands on its own line above its text, with a blank line between chapters: ['第一章', 3]
 * gives 第一章, a line break and 文文文.
 */
const chapters = (...lengths: [title: string, length: number][]) =>
  lengths.map(([title, length]) => `${title}\n${'文'.repeat(length)}`).join('\n\n');
const lessons = () => {
  const { courseId } = scheduleProgress(kbId);
  return listLessonSummaries(courseId!).map(({ order_index, title }) => `${order_index} ${title}`);
};

it('takes what a book teaches, one lesson for each chapter when the model is of no help', async () => {
  // Only the last of the four becomes a lesson. Preface and contents are long enough but teach
  // nothing, and 299 characters fall one short of the 300 that suffice.
  const texts: Parameters<typeof chapters> = [
    ['Preface', 500],
    ['目录 ', 500],
    ['第一章', 299],
    ['第二章', 300],
  ];
  const docId = addDocument('书.txt', chapters(...texts));
  // The course does not exist until the first division creates it.
  expect(scheduleProgress(kbId)).toMatchObject({ courseId: null, unslicedDocs: 1, running: false });
  const status = await divide();
  expect(status).toEqual({
    courseId: 1,
    lessons: 1,
    unslicedDocs: 0,
    undividedSegments: 0,
    running: false,
    error: '',
  });
  expect(getCourse(1)!.name).toBe('植物 课程');
  expect(lessonsForDoc(docId)).toMatchObject([{ title: '第二章', segment_count: 1, doc_ids: [docId] }]);
});

// The lesson of the deleted document stays. Comparing the number of documents with the number
// taken in would show one against one and miss the new document.
it('sees a new document also after another one was deleted', async () => {
  const old = addDocument('旧.txt', chapters(['第一章', 300]));
  await divide();
  deleteDocumentRow(old);
  addDocument('新.txt', chapters(['第一章', 300]));
  expect(scheduleProgress(kbId)).toMatchObject({ lessons: 1, unslicedDocs: 1 });
});

it('adds the chapters that an earlier version lost, around the lessons that were taught', async () => {
  // Thirty numbered sentences, 499 characters for a name like "第 1 章 光", which is well above the
  // 300 needed. Every sentence is different, so chapters can be told apart by their text.
  const text = (name: string) => Array.from({ length: 30 }, (_, i) => `${name}的第${i}句话讲完了`).join('。');
  const docId = addDocument(
    '书.txt',
    ['第 1 章 光', '第 2 章 糖', '第 3 章 水'].map((name) => `${name}\n${text(name)}`).join('\n\n'),
  );
  const course = getOrCreateCourse(kbId);
  // The stored copy differs from the file in its title, its spaces and its last full stop, and
  // must still be recognised as the second chapter. Otherwise that chapter would be added and
  // taught again.
  insertSegments(course.id, docId, [{ chapter_index: 0, title: '糖', source_text: `${text('第2章糖')}。` }]);
  const [segment] = listSegmentPlaces(course.id);
  const taught = addLesson(course.id, [{ segment_id: segment!.id }], { title: '上过的课' });
  expect(scheduleProgress(kbId)).toMatchObject({ lessons: 1, unslicedDocs: 0 });
  // Without this mark a document that has segments counts as done, as the line before shows. With
  // it the document is read again.
  getDatabase().exec('UPDATE documents SET is_partly_taught = 1');
  expect(scheduleProgress(kbId)).toMatchObject({ lessons: 1, unslicedDocs: 1 });
  expect(await divide()).toMatchObject({ lessons: 3, unslicedDocs: 0, undividedSegments: 0 });
  expect(lessons()).toEqual(['0 第 1 章 光', '1 上过的课', '2 第 3 章 水']);
  expect(getLesson(taught.id)!.segment_refs).toEqual(taught.segment_refs);
});

// Documents that failed stay among the unsliced ones, and their problems come one to a line in the
// order of the documents.
it('tells which documents it could not take in, and takes the others', async () => {
  const gone = addDocument('搬走了.txt', null);
  addDocument('短.txt', '光合作用');
  addDocument('长.txt', chapters(['第一章', 300]));
  const { error, ...status } = await divide();
  expect(status).toMatchObject({ lessons: 1, unslicedDocs: 2 });
  expect(error).toMatch(/^「搬走了.txt」没读出来：.*\n「短.txt」里没有够讲一节课的文字$/);
  deleteDocumentRow(gone);
  expect(scheduleProgress(kbId).error).toBe('「短.txt」里没有够讲一节课的文字');
});

// The first window holds chapters one to three, of which the model uses two. The next starts at
// the third and finds only two left, hence window lengths of 3 and 2.
it('shows the model three texts at a time, and goes on where a lesson was deleted', async () => {
  addDocument('书.txt', chapters(['第一章', 300], ['第二章', 300], ['第三章', 300], ['第四章', 300]));
  engine.model.answer = (prompt) => {
    const [first, second] = JSON.parse(prompt).window;
    const segments = [first, second].flatMap((each) =>
      each ? { segment_id: each.segment_id, role: 'main' } : [],
    );
    return { lessons: [{ title: `讲${first.title}`, goal: '说得出', est_minutes: 30, segments }] };
  };
  await divide();
  expect(lessons()).toEqual(['0 讲第一章', '1 讲第三章']);
  const asked = () => engine.model.requests.map(({ body }) => JSON.parse(body.messages.at(-1)!.content));
  expect(asked().map(({ window }) => window.length)).toEqual([3, 2]);
  expect(asked()[1].previous_lessons).toEqual([{ title: '讲第一章', goal: '说得出' }]);

  // Chapters one and two are free again, while three and four keep their lesson. The new window
  // therefore ends before the third chapter, and the new lesson takes its place in front.
  deleteLesson(listLessonSummaries(1)[0]!.id);
  expect(scheduleProgress(kbId)).toMatchObject({ lessons: 1, undividedSegments: 2 });
  await divide();
  expect(lessons()).toEqual(['0 讲第一章', '1 讲第三章']);
  expect(asked()[2].window.map(({ title }: { title: string }) => title)).toEqual(['第一章', '第二章']);
});

it('makes no more lessons of a book that is deleted while it is divided', async () => {
  const docId = addDocument('传错了.txt', chapters(['第一章', 300], ['第二章', 300], ['第三章', 300]));
  engine.model.answer = () => {
    // The first request leaves one lesson behind, so the deletion falls within the second. Its
    // window no longer holds, the next one is empty, and the division ends after two requests.
    if (lessons().length === 1) deleteDocumentRow(docId);
    return '抱歉，我不会排课。';
  };
  expect(await divide()).toMatchObject({ lessons: 1, undividedSegments: 0 });
  expect(engine.model.requests).toHaveLength(2);
});

// These failures concern the service, not the text, so no fallback lesson is made and both
// segments wait. Once the service is back, the unusable prose gives one lesson for each.
it.each([
  ['refuse-401', '密钥不对'],
  ['gpt-no-money', '余额或额度用完了'],
  ['refuse-404', '请检查服务地址'],
  ['torn', '回答中途断了'],
  ['off', '连不上模型服务'],
])(
  'makes no lessons without a service, says why, and makes them the next time: %s',
  async (model, reason) => {
    addDocument('书.txt', chapters(['第一章', 300], ['第二章', 300]));
    engine.provider(model);
    if (model === 'off') getDatabase().exec(`UPDATE ai_providers SET base_url = 'http://127.0.0.1:1'`);
    expect(await divide()).toMatchObject({
      lessons: 0,
      undividedSegments: 2,
      error: expect.stringContaining(reason),
    });
    engine.provider('ok');
    expect(await divide()).toMatchObject({ lessons: 2, undividedSegments: 0, error: '' });
  },
);

// Here the failure concerns the window at hand. Its first chapter becomes a lesson by itself, the
// division goes on, and no error is reported.
it.each(['qwen-inspected', 'long', 'empty'])(
  'goes on behind a chapter that a model cannot divide: %s',
  async (model) => {
    addDocument('书.txt', chapters(['第一章', 300], ['第二章', 300]));
    engine.provider(model);
    expect(await divide()).toMatchObject({ lessons: 2, error: '' });
  },
);

// Lessons already made are only renumbered; no second division is needed.
it('follows the order of the documents', async () => {
  const ids = ['甲', '乙'].map((name) => addDocument(`${name}.txt`, chapters([`第一章 ${name}`, 300])));
  await divide();
  reorderDocuments(kbId, ids.toReversed());
  followDocumentOrder(kbId);
  expect(lessons()).toEqual(['0 第一章 乙', '1 第一章 甲']);
});

it('divides a course once at a time, and not at all without a model', async () => {
  addDocument('书.txt', chapters(['第一章', 300]));
  // Not awaited yet: divide runs up to its first wait, so the division is under way when the
  // second start is tried.
  const division = divide();
  expect(() => startCourseDivision(kbId)).toThrow('这门课正在划课，划完这一行会自己更新');
  await division;
  getDatabase().exec('DELETE FROM ai_providers');
  expect(() => startCourseDivision(kbId)).toThrow('未配置默认 AI Provider');
  // A start that was refused must not leave the course marked as running.
  expect(scheduleProgress(kbId).running).toBe(false);
});
