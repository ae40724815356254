export type TaskType =
  | 'generate'
  | 'expand'
  | 'enrich'
  | 'correct'
  | 'course_build'
  | 'learning'
  | 'source_map'
  | 'recap'
  | 'exam'
  | 'slide_animation';

export type TaskStatus = 'pending' | 'running' | 'completed' | 'failed' | 'stopped' | 'restarting';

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
