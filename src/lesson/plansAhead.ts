/**
 * The plans of the next lessons are made while this one is taught. A computer at home answers one request after the other:
 * there they wait until the learner has his first answer, or has left without a word.
 */
import { serviceAddress } from '../ai/driver.ts';
import { limits } from '../ai/prompts/limits.ts';
import { isBuiltinApiBase } from '../builtin/serviceAddress.ts';
import { prepare } from '../course/preparer.ts';
import { listLessonHeads } from '../db/course/lessons.ts';
import { findDefaultProvider } from '../db/providers.ts';
import { log } from '../shared/log.ts';
import type { Lesson } from '../shared/records/learning.ts';
import { isInOwnNetwork } from '../shared/sameService.ts';

/** So long a class is silent once its learner has gone. */
const SILENCE_MS = 180_000;

/** By class, whoever waits for its first answer. */
const waiting = new Map<number, () => void>();

export async function planAhead(sessionId: number, lesson: Lesson): Promise<void> {
  try {
    if (isServiceAtHome()) await firstAnswer(sessionId);
    const lessons = listLessonHeads(lesson.course_id);
    const next = lessons.findIndex(({ id }) => id === lesson.id) + 1;
    const ahead = lessons.slice(next, next + limits.LESSON_PREFETCH_DEPTH);
    for (const { id } of ahead) await prepare(id, lesson.id);
    log.info(`[LearningController] 预跑完成：向后备了 ${ahead.length} 节教案`);
  } catch (error) {
    log.error('[LearningController] 备课预跑失败（不影响当前这节课）:', error);
  }
}

/** The learner has his answer, or wants none any more. */
export function stopWaiting(sessionId: number): void {
  waiting.get(sessionId)?.();
  waiting.delete(sessionId);
}

function firstAnswer(sessionId: number): Promise<void> {
  return new Promise((resolve) => {
    waiting.set(sessionId, resolve);
    setTimeout(resolve, SILENCE_MS).unref();
  });
}

function isServiceAtHome(): boolean {
  const provider = findDefaultProvider();
  const address = provider ? serviceAddress(provider) : '';
  return URL.canParse(address) && !isBuiltinApiBase(address) && isInOwnNetwork(new URL(address).hostname);
}
