/** The database takes no other: a file that doesn't know a new one yet learns it when it is opened. */
export const TASK_TYPES = [
  'generate',
  'expand',
  'enrich',
  'correct',
  'course_build',
  'learning',
  'source_map',
  'recap',
  'exam',
  'slide_animation',
] as const;
export const TASK_STATES = ['pending', 'running', 'completed', 'failed', 'stopped', 'restarting'] as const;

export type TaskType = (typeof TASK_TYPES)[number];
export type TaskStatus = (typeof TASK_STATES)[number];

/** The types that `ai:startTask` runs; all others are started by their own features. */
export type EditorTaskType = Extract<TaskType, 'generate' | 'expand' | 'enrich' | 'correct' | 'source_map'>;

export interface TaskRequest {
  task_type: EditorTaskType;
  /** What the user typed. */
  prompt: string;
  mindmap_id?: number | null;
  node_id?: number | null;
  /** The default provider when absent. */
  provider_id?: number | null;
  /** Passages of the knowledge base that belong to the request. */
  ragContext?: string;
  /** The material that a source map is made from. */
  source_text?: string;
}

export interface Task {
  id: number;
  task_type: TaskType;
  status: TaskStatus;
  /** 0 to 100. */
  progress: number;
  /** JSON text. */
  input_params: string;
  /** JSON text. */
  result: string;
  error_message: string;
  mindmap_id: number | null;
  node_id: number | null;
  created_at: string;
  updated_at: string;
  completed_at: string | null;
}

/** What the task center shows of a task: no result, and of its input only `prompt`, cut short, and `is_question`. */
export type TaskSummary = Omit<Task, 'result'>;
