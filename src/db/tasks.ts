/** The rows of `tasks`. */
import type { Task, TaskSummary, TaskType } from '../shared/records/task.ts';
import { getDatabase } from './index.ts';
import { nowUnixSeconds, unixSecondsToIso } from './time.ts';
import { insertRow, updateRow } from './writeRows.ts';

/** The characters of a prompt that the task center has room for. */
const PROMPT_SHOWN = 300;

type TaskRow = Omit<Task, 'created_at' | 'updated_at' | 'completed_at'> & {
  created_at: number;
  updated_at: number;
  completed_at: number | null;
};

type TaskChange = Partial<Pick<TaskRow, 'status' | 'progress' | 'result' | 'error_message' | 'completed_at'>>;

export function insertTask(
  task_type: TaskType,
  input: object,
  mindmap_id: number | null,
  node_id: number | null,
): Task {
  const now = nowUnixSeconds();
  const task = { task_type, input_params: JSON.stringify(input), mindmap_id, node_id };
  return getTaskById(insertRow('tasks', { ...task, created_at: now, updated_at: now }))!;
}

export function getTaskById(id: number): Task | null {
  const row = getDatabase().prepare('SELECT * FROM tasks WHERE id = ?').get(id);
  return row ? mapTaskRow(row as TaskRow) : null;
}

/** Newest first, with all that was asked and answered. */
export function getTasks(): Task[] {
  const rows = getDatabase().prepare('SELECT * FROM tasks ORDER BY id DESC').all();
  return (rows as TaskRow[]).map(mapTaskRow);
}

/** The same for a list. Long texts stay in the database: those of a week would keep the host busy for seconds. */
export function listTaskSummaries(): TaskSummary[] {
  const rows = getDatabase()
    .prepare(
      `SELECT id, task_type, status, progress, error_message, mindmap_id, node_id, created_at, updated_at, completed_at,
         CASE WHEN json_valid(input_params) THEN json_extract(input_params, '$.prompt', '$.is_question') END AS input
       FROM tasks ORDER BY id DESC`,
    )
    .all() as (Omit<TaskRow, 'input_params' | 'result'> & { input: string | null })[];
  return rows.map(({ input, ...row }) => {
    const [prompt, is_question] = JSON.parse(input ?? '[]');
    const input_params = JSON.stringify({ prompt: prompt?.slice(0, PROMPT_SHOWN), is_question });
    const { result, ...task } = mapTaskRow({ ...row, input_params, result: '' });
    return task;
  });
}

export function updateTask(id: number, change: TaskChange): void {
  updateRow('tasks', id, { ...change, updated_at: nowUnixSeconds() });
}

export function deleteTaskRow(id: number): void {
  getDatabase().prepare('DELETE FROM tasks WHERE id = ?').run(id);
}

/** What a program that ended had begun, or was about to. Answers how many there were. */
export function failUnfinishedTasks(message: string): number {
  return getDatabase()
    .prepare(
      `UPDATE tasks SET status = 'failed', error_message = ?, updated_at = ? WHERE status IN ('pending', 'running')`,
    )
    .run(message, nowUnixSeconds()).changes;
}

function mapTaskRow(row: TaskRow): Task {
  return {
    ...row,
    progress: row.progress ?? 0,
    input_params: row.input_params ?? '{}',
    result: row.result ?? '{}',
    error_message: row.error_message ?? '',
    created_at: unixSecondsToIso(row.created_at),
    updated_at: unixSecondsToIso(row.updated_at),
    completed_at: row.completed_at === null ? null : unixSecondsToIso(row.completed_at),
  };
}
