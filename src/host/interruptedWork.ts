import { setTimeout as pause } from 'node:timers/promises';
import { deleteSilentCasualSessions } from '../db/casualSessions.ts';
import { resetUnfinishedPlans } from '../db/course/lessons.ts';
import { deleteUnfinishedImports } from '../db/maps/imports.ts';
import { untilFree } from '../db/otherPrograms.ts';
import { isHeldByOthers } from '../db/passingFailure.ts';
import { failUngradedExams } from '../db/practice/exams.ts';
import { failUnfinishedTasks } from '../db/tasks.ts';
import { failUnanswered } from '../db/unanswered.ts';
import { closeInterruptedDocuments } from '../kb/documents.ts';
import { log } from '../shared/log.ts';

const CLEAN_UPS = [
  () => {
    const tasks = failUnfinishedTasks('应用中断，任务未完成');
    if (tasks > 0) log.info(`[Cleanup] Marked ${tasks} interrupted running task(s) as failed`);
  },
  () => {
    const plans = resetUnfinishedPlans();
    if (plans > 0) log.info(`[Cleanup] Reset ${plans} interrupted lesson plan(s) to pending`);
  },
  () => failUnanswered('应用中断'),
  () => failUngradedExams('批改时应用中断了，写好的答案都在，再交一次就好'),
  closeInterruptedDocuments,
  deleteSilentCasualSessions,
  deleteUnfinishedImports,
];

/** A file of an earlier version is brought up to date first, which can't be tried all the time. */
const OPEN_AGAIN_MS = 1000;

/**
 * Closes what a host that ended too early has left open: nothing of it runs any more. What fails keeps up no other. Where
 * another program holds the file, this waits for it, ahead of all calls that do the same: their work must stay open.
 */
export async function cleanUpInterruptedWork(): Promise<void> {
  for (const cleanUp of CLEAN_UPS) {
    while (isHeldUp(cleanUp)) {
      try {
        await untilFree(Number.POSITIVE_INFINITY);
      } catch {
        await pause(OPEN_AGAIN_MS);
      }
    }
  }
}

function isHeldUp(cleanUp: () => void): boolean {
  try {
    cleanUp();
  } catch (error) {
    if (isHeldByOthers(error)) return true;
    log.error('[Cleanup] Failed to clean zombie tasks:', error);
  }
  return false;
}
