/** Every call of a model goes through here: one request, logged, and a value for the caller whatever came back. */
import { type CallOutcome, type CallStart, finishLog, startLog } from '../db/callLog.ts';
import { untilFree } from '../db/otherPrograms.ts';
import { errorMessage } from '../shared/errorMessage.ts';
import { log } from '../shared/log.ts';
import type { ChatMessage } from '../shared/records/prompt.ts';
import type { AiProvider } from '../shared/records/provider.ts';
import { BROKEN_OFF } from './answer.ts';
import type { CallOptions, Completion } from './driver.ts';
import { salvageReply } from './jsonSalvage.ts';
import { getDriver } from './providers.ts';
import { stopSignals } from './stopSignals.ts';

export const AI_CALL_TIMEOUT_MS = 600_000;

/** The model was reached, and nothing can be made of what it gives in its time. An outage or a refusal is another matter. */
export class UnusableAnswer extends Error {}

interface CallResult {
  /** With a schema the object that could be read in the reply, else its text. Null when the reply was empty. */
  value: unknown;
  /** Null when the log could not be written. */
  logId: number | null;
}

export async function executeRaw(...call: Parameters<typeof executeRawWithLog>): Promise<unknown> {
  return (await executeRawWithLog(...call)).value;
}

/** `route` names the kind of call in the log. A refused call, an outage and the time-out throw. */
export async function executeRawWithLog(
  provider: AiProvider,
  messages: ChatMessage[],
  options: CallOptions,
  taskId: number | null = null,
  route = 'raw',
): Promise<CallResult> {
  const driver = getDriver(provider);
  log.info(`[AIService] executeRaw with model ${provider.model_id}`);
  const startedAt = Date.now();
  const call: CallStart = {
    task_id: taskId,
    task_type: route,
    provider_name: provider.display_name,
    model_id: provider.model_id,
    prompt: messages
      .map(({ role, content }) => `[${role[0]!.toUpperCase()}${role.slice(1)}]\n${content}`)
      .join('\n\n'),
  };
  const logId = startLog(call);
  const finish = (outcome: Omit<CallOutcome, 'duration_ms'>) =>
    finishLog(logId, call, { ...outcome, duration_ms: Date.now() - startedAt });
  let completion: Completion;
  try {
    const stopped = options.signal ?? (taskId === null ? undefined : stopSignals.get(taskId));
    completion = await withinTimeLimit(stopped, (signal) => driver(messages, options, signal));
  } catch (error) {
    finish({ success: false, response: '', error_message: errorMessage(error) });
    throw error;
  }
  // What is made of an answer will be written: it was paid for.
  await untilFree();
  const { unfinished, token_usage } = completion;
  if (unfinished) {
    const { message, data } = unfinished;
    finish({ success: false, response: data, error_message: message, token_usage });
    throw message === BROKEN_OFF ? new Error(message) : new UnusableAnswer(message);
  }
  const { value, ...outcome } = readCompletion(completion, options, route);
  finish({ ...outcome, token_usage });
  return { value, logId };
}

/** The request ends with its time, and with what it is made for: nobody pays for what he doesn't get. */
async function withinTimeLimit<T>(
  stopped: AbortSignal | undefined,
  work: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const limit = new AbortController();
  const seconds = AI_CALL_TIMEOUT_MS / 1000;
  const timer = setTimeout(
    () => limit.abort(new UnusableAnswer(`AI 等待超过 ${seconds} 秒未返回`)),
    AI_CALL_TIMEOUT_MS,
  );
  try {
    return await work(stopped ? AbortSignal.any([limit.signal, stopped]) : limit.signal);
  } finally {
    clearTimeout(timer);
  }
}

function readCompletion({ result, error }: Completion, options: CallOptions, route: string) {
  if (error) {
    const salvaged = salvageReply(error.data, options.result_schema);
    const [kind, told] = salvaged
      ? ['JSON parse fallback (salvaged)', 'salvaged parsed fields']
      : ['JSON parse fallback', 'fallback to text'];
    log.warn(`[AIService] Structured output invalid, ${told} (${route}): ${error.message}`);
    const value = salvaged ?? error.data.trim();
    return { value, success: false, response: error.data, error_message: `${kind}: ${error.message}` };
  }
  const success = { success: true, error_message: '' };
  if (result.length === 0) return { ...success, value: null, response: '(empty response)' };
  const { value } = result[0]!;
  const response = typeof value === 'string' ? value : JSON.stringify(value);
  if (options.result_schema && typeof value === 'string' && !/^[{[]/.test(value)) {
    log.warn(`[AIService] Model returned plain text despite schema (${route})`);
  }
  return { ...success, value, response };
}
