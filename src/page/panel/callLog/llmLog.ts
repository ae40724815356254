/** How one logged model call is put into words. */
import type { LlmLogRecord } from '../../../shared/records/llmLog.ts';

export const LLM_LOG_STATUS_LABELS: Record<LlmLogRecord['status'], string> = {
  running: '运行中',
  success: '成功',
  failed: '失败',
};

export function formatCallDuration(ms: number): string {
  return ms < 1000 ? `${ms}ms` : `${(ms / 1000).toFixed(1)}s`;
}

function formatTokenCount(count: number): string {
  return count.toLocaleString('zh-CN');
}

/** Empty when the service counted nothing. */
export function formatTokenUsage(
  log: Pick<LlmLogRecord, 'input_tokens' | 'output_tokens' | 'cached_input_tokens'>,
): string {
  const { input_tokens, output_tokens, cached_input_tokens } = log;
  const counts = [
    ...(input_tokens === null ? [] : [`输入 ${formatTokenCount(input_tokens)}`]),
    ...(output_tokens === null ? [] : [`输出 ${formatTokenCount(output_tokens)}`]),
  ];
  if (counts.length === 0) return '';
  const cached = cached_input_tokens === null ? '' : `（命中缓存 ${formatTokenCount(cached_input_tokens)}）`;
  return `${counts.join(' · ')} token${cached}`;
}

/** The object or array that a text holds, or null when it holds anything else. */
export function tryParseJsonObject(text: string): object | null {
  if (!/^\s*[[{]/.test(text)) return null;
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
