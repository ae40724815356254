import { deleteSilentCasualSessions } from '../db/casualSessions.ts';
import { resetUnfinishedPlans } from '../db/course/lessons.ts';
import { deleteUnfinishedImports } from '../db/maps/imports.ts';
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

/** Closes what a host that ended too early has left open: nothing of it runs any more. What fails keeps up no other. */
export function cleanUpInterruptedWork(): void {
  for (const cleanUp of CLEAN_UPS) {
    try {
      cleanUp();
    } catch (error) {
      log.error('[Cleanup] Failed to clean zombie tasks:', error);
    }
  }
}
