/** One row for each model call, kept for a week. A log that can't be written never stops the call. */
import { log } from '../shared/log.ts';
import { CALL_LOG_DAYS, type LlmLogRecord, type TokenUsage } from '../shared/records/llmLog.ts';
import { getDatabase } from './index.ts';
import { untilOurTurn } from './otherPrograms.ts';
import { nowUnixSeconds, unixSecondsToIso } from './time.ts';
import { insertRow, updateRow } from './writeRows.ts';

export interface CallStart {
  task_id: number | null;
  /** The kind of call, as "expand" or "mermaid_repair". */
  task_type: string;
  provider_name: string;
  model_id: string;
  prompt: string;
}

export interface CallOutcome {
  success: boolean;
  response: string;
  error_message: string;
  duration_ms: number;
  token_usage?: TokenUsage;
}

type LogRow = Omit<LlmLogRecord, 'created_at' | 'completed_at'> & {
  created_at: number;
  completed_at: number | null;
};

/** Rows that are deleted at one go; each holds the long texts of a call. */
const PORTION = 50;

export function startLog(call: CallStart): number | null {
  try {
    return insertRow('llm_logs', { ...call, status: 'running', created_at: nowUnixSeconds() });
  } catch (error) {
    log.warn('[LlmLog] startLog failed:', error);
    return null;
  }
}

export function finishLog(logId: number | null, call: CallStart, outcome: CallOutcome): void {
  const now = nowUnixSeconds();
  const { success, token_usage: usage, ...texts } = outcome;
  const values = {
    ...texts,
    status: success ? 'success' : 'failed',
    input_tokens: finiteOrNull(usage?.prompt),
    output_tokens: finiteOrNull(usage?.result),
    total_tokens: finiteOrNull(usage?.total),
    cached_input_tokens: finiteOrNull(usage?.prompt_cached),
    completed_at: now,
  };
  try {
    if (logId === null) insertRow('llm_logs', { ...call, ...values, created_at: now });
    else updateRow('llm_logs', logId, values);
  } catch (error) {
    const step = logId === null ? 'fallback insert' : 'finishLog update';
    log.warn(`[LlmLog] ${step} failed:`, error);
  }
}

export function getLogById(id: number): LlmLogRecord | null {
  const row = getDatabase().prepare('SELECT * FROM llm_logs WHERE id = ?').get(id);
  return row ? toLlmLogRecord(row as LogRow) : null;
}

/** Oldest first. */
export function getLogsByTaskId(taskId: number): LlmLogRecord[] {
  const rows = getDatabase()
    .prepare('SELECT * FROM llm_logs WHERE task_id = ? ORDER BY created_at, id')
    .all(taskId);
  return (rows as LogRow[]).map(toLlmLogRecord);
}

/** Deletes the calls and the finished tasks that are older than a week. */
export async function cleanupExpired(): Promise<{ logs: number; tasks: number }> {
  const logs = await deletePortions(
    'DELETE FROM llm_logs WHERE id IN (SELECT id FROM llm_logs WHERE created_at < @cutOff LIMIT @portion)',
  );
  // Looks at the oldest alone, since the dates lie behind long texts.
  const tasks = await deletePortions(
    `DELETE FROM tasks WHERE id IN (SELECT id FROM tasks ORDER BY id LIMIT @portion)
       AND created_at < @cutOff AND status IN ('completed', 'failed', 'stopped')`,
  );
  log.info(`[LlmLog] Cleanup: deleted ${logs} logs, ${tasks} tasks older than ${CALL_LOG_DAYS} days`);
  return { logs, tasks };
}

/** All at once, what years have left would stop the host for seconds. */
async function deletePortions(sql: string): Promise<number> {
  const cutOff = nowUnixSeconds() - CALL_LOG_DAYS * 86400;
  let deleted = 0;
  for (;;) {
    await untilOurTurn();
    const { changes } = getDatabase().prepare(sql).run({ cutOff, portion: PORTION });
    if (changes === 0) return deleted;
    deleted += changes;
  }
}

function toLlmLogRecord(row: LogRow): LlmLogRecord {
  return {
    ...row,
    duration_ms: row.duration_ms ?? 0,
    created_at: unixSecondsToIso(row.created_at),
    completed_at: row.completed_at === null ? null : unixSecondsToIso(row.completed_at),
  };
}

function finiteOrNull(count: unknown): number | null {
  return typeof count === 'number' && Number.isFinite(count) ? count : null;
}
