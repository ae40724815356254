/** The rows of `tasks`, as the task centre lists them. */
import { getDatabase } from '../db/index.ts';
import { nowUnixSeconds, unixSecondsToIso } from '../db/time.ts';
import type { Task, TaskType } from '../shared/records/task.ts';

type TaskRow = Omit<Task, 'created_at' | 'updated_at' | 'completed_at'> & {
  created_at: number;
  updated_at: number;
  completed_at: number | null;
};

type TaskChange = Partial<Pick<TaskRow, 'status' | 'progress' | 'result' | 'error_message' | 'completed_at'>>;

export function insertTask(
  taskType: TaskType,
  input: object,
  mindmapId: number | null,
  nodeId: number | null,
): Task {
  const now = nowUnixSeconds();
  const row = getDatabase()
    .prepare(
      `INSERT INTO tasks (task_type, input_params, mindmap_id, node_id, created_at, updated_at)
       VALUES (?, ?, ?, ?, ?, ?) RETURNING *`,
    )
    .get(taskType, JSON.stringify(input), mindmapId, nodeId, now, now);
  return mapTaskRow(row as TaskRow);
}

export function getTaskById(id: number): Task | null {
  const row = getDatabase().prepare('SELECT * FROM tasks WHERE id = ?').get(id);
  return row ? mapTaskRow(row as TaskRow) : null;
}

/** Newest first, by the ids: sorting by time would move every result through memory once more. */
export function getTasks(): Task[] {
  const rows = getDatabase().prepare('SELECT * FROM tasks ORDER BY id DESC').all();
  return (rows as TaskRow[]).map(mapTaskRow);
}

export function updateTask(id: number, change: TaskChange): void {
  const assignments = Object.keys(change).map((column) => `${column} = @${column}`);
  getDatabase()
    .prepare(`UPDATE tasks SET ${assignments.join(', ')}, updated_at = @now WHERE id = @id`)
    .run({ ...change, now: nowUnixSeconds(), id });
}

export function deleteTaskRow(id: number): void {
  getDatabase().prepare('DELETE FROM tasks WHERE id = ?').run(id);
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
