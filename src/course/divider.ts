/**
 * Makes lessons of the segments of a course, a few at a time: the first segment without a lesson, and those after it, so
 * that the model sees whether one rests on the other. Without a usable answer that first segment is a lesson by itself;
 * without a service there is none.
 */
import { askModel } from '../ai/askModel.ts';
import { UnusableAnswer } from '../ai/modelCall.ts';
import { lessonDivide } from '../ai/prompts/learning/lessonPreparation.ts';
import { limits } from '../ai/prompts/limits.ts';
import { ServiceRefusal } from '../ai/ServiceRefusal.ts';
import { appendLessons } from '../db/course/lessons.ts';
import { getSegment, listSegmentPlaces } from '../db/course/segments.ts';
import { log } from '../shared/log.ts';
import { trimmedText } from '../shared/looseValues.ts';
import type { Segment } from '../shared/records/learning.ts';
import { type LessonDraft, soundLessons } from './drafts.ts';
import { lessonsUpTo, resequenceLessonsByDocOrder, undividedTexts } from './sequence.ts';

/** More characters than most models can read at once are no help. */
const WINDOW_MAX_CHARS = 100_000;
/** The model joins its own to these. */
const LESSONS_AT_HAND = 2;

/** Answers how many lessons were made: none only when every segment has its lesson. */
export async function divideNext(courseId: number): Promise<number> {
  const window = nextWindow(courseId);
  const [first] = window;
  if (!first) return 0;
  const drafts = await askForDivision(courseId, window).catch((error): LessonDraft[] => {
    if (!isAboutWindow(error)) throw error;
    const segment = `片段 ${first.id}「${first.title}」`;
    log.error(`[LessonDivider] 划课调用失败，按 1 片段 = 1 课兜底（${segment}）:`, error);
    return [];
  });
  if (!isUndivided(courseId, window)) return divideNext(courseId);
  const lessons = soundLessons(drafts, window);
  appendLessons(courseId, lessons);
  resequenceLessonsByDocOrder(courseId);
  const result = `划出 ${lessons.length} 课（窗口 ${window.length} 段，LLM 给了 ${drafts.length} 条草案）`;
  log.info(`[LessonDivider] course ${courseId}: 从片段 ${first.id}「${first.title}」${result}`);
  return lessons.length;
}

/** With a wrong key, or without a connection, no other window would fare better. */
const isAboutWindow = (error: unknown) =>
  error instanceof UnusableAnswer || (error instanceof ServiceRefusal && error.isAboutText);

/** It ends before a segment that has its lesson: else that one would be taught twice. */
function nextWindow(courseId: number): Segment[] {
  const places = listSegmentPlaces(courseId);
  const undivided = undividedTexts(courseId);
  const start = places.findIndex(({ id }) => undivided.has(id));
  if (start === -1) return [];
  const window: Segment[] = [];
  let size = 0;
  for (const { id } of places.slice(start, start + limits.DIVIDE_WINDOW_SIZE)) {
    const segment = getSegment(id)!;
    size += segment.source_text.length;
    if (window.length > 0 && (!undivided.has(id) || size > WINDOW_MAX_CHARS)) break;
    window.push(segment);
  }
  return window;
}

/** When a book is deleted meanwhile, its lessons may go on with the text of a new copy. */
function isUndivided(courseId: number, window: readonly Segment[]): boolean {
  const undivided = undividedTexts(courseId);
  return window.every(({ id }) => undivided.has(id));
}

async function askForDivision(courseId: number, window: readonly Segment[]): Promise<LessonDraft[]> {
  const { reply } = await askModel({
    title: '学习 · 划课',
    spec: lessonDivide,
    payload: {
      window: window.map(({ id, order_index, title, source_text }) => ({
        segment_id: id,
        order: order_index,
        title,
        source_text,
      })),
      // All of them, or what a second copy of a book brings would be planned as something new.
      previous_lessons: lessonsUpTo(courseId, window[0]!.id).map(({ title, goal }, place, { length }) =>
        place < length - LESSONS_AT_HAND ? { title } : { title, goal },
      ),
    },
    emptyMessage: '划课返回空结果',
  });
  const [reason, leftover] = [trimmedText(reply.reason), trimmedText(reply.leftover)];
  if (reason) log.info(`[LessonDivider] 划课理由：${reason}`);
  if (leftover) log.info(`[LessonDivider] 留到下次：${leftover}`);
  return reply.lessons;
}
