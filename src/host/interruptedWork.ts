import { getDatabase } from '../db/index.ts';
import { nowUnixSeconds } from '../db/time.ts';
import { closeInterruptedDocuments } from '../kb/documents.ts';
import { log } from '../shared/log.ts';

/** Closes what a host that ended too early has left open: nothing of it runs any more. */
export function cleanUpInterruptedWork(): void {
  try {
    const database = getDatabase();
    const now = nowUnixSeconds();
    const tasks = database
      .prepare(
        "UPDATE tasks SET status = 'failed', error_message = '应用中断，任务未完成', updated_at = ? WHERE status = 'running'",
      )
      .run(now).changes;
    if (tasks > 0) log.info(`[Cleanup] Marked ${tasks} interrupted running task(s) as failed`);
    const plans = database
      .prepare(
        `UPDATE learning_lessons SET plan_status = 'pending', updated_at = ?
         WHERE plan_status IN ('drafting', 'reviewing')`,
      )
      .run(now).changes;
    if (plans > 0) log.info(`[Cleanup] Reset ${plans} interrupted lesson plan(s) to pending`);
    closeInterruptedDocuments();
  } catch (error) {
    log.error('[Cleanup] Failed to clean zombie tasks:', error);
  }
}
