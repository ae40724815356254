/** A log is deleted after so many days. */
export const CALL_LOG_DAYS = 7;

/** As far as the service tells. */
export interface TokenUsage {
  prompt?: number;
  result?: number;
  total?: number;
  prompt_cached?: number;
}

/** One model call: what was sent, what came back, what it took. */
export interface LlmLogRecord {
  id: number;
  task_id: number | null;
  /** The kind of call: a task type, or a name such as "mermaid_repair". */
  task_type: string;
  provider_name: string;
  model_id: string;
  prompt: string;
  response: string;
  status: 'running' | 'success' | 'failed';
  error_message: string;
  duration_ms: number;
  /** Token counts are null when the service reported none. */
  input_tokens: number | null;
  output_tokens: number | null;
  total_tokens: number | null;
  cached_input_tokens: number | null;
  created_at: string;
  completed_at: string | null;
}
