/**
 * Gives every piece of AI work a task that pages can watch: a row, and the events `task:created`, `task:progress` and
 * `task:complete` or `task:error`. The editor's tasks run here; other features bring their work to `runTracked`.
 */
import { broadcast } from '../base/events.ts';
import { announceChange } from '../db/maps/announce.ts';
import { getStoredNode } from '../db/maps/mindmaps.ts';
import { keepModelStep } from '../db/maps/modelSteps.ts';
import { failureMessage, noteEnd } from '../db/storageFailure.ts';
import { storeTogether } from '../db/storeTogether.ts';
import { deleteTaskRow, getTaskById, insertTask, updateTask } from '../db/tasks.ts';
import { nowUnixSeconds } from '../db/time.ts';
import { log } from '../shared/log.ts';
import type { StoredNode } from '../shared/records/mapChange.ts';
import type { AiProvider } from '../shared/records/provider.ts';
import type { EditorTaskType, Task, TaskRequest, TaskType } from '../shared/records/task.ts';
import { callEditorModel } from './editorCall.ts';
import { type Landing, landResult } from './landing.ts';
import { buildNodeContext } from './nodeContext.ts';
import { questionKey } from './questionKey.ts';
import { stopSignals } from './stopSignals.ts';
import { type EditorResult, finishEditorAnswer } from './taskResults.ts';

interface TaskInput extends Partial<Omit<TaskRequest, 'task_type'>> {
  task_type: TaskType;
}

interface TrackedOptions {
  mindmapId?: number | null;
  /** Read only to tell "stopped" from "failed": the work itself must heed it. */
  signal?: AbortSignal;
}

/** The editor tasks that are running now. */
const abortControllers = new Map<number, AbortController>();

/** Those that a page has asked for, by all that it has asked. */
const requested = new Map<string, Task>();

/** Gives the task at once. What is asked for on two devices at a time is one task. */
export function requestTask(request: TaskRequest, provider: AiProvider): Task {
  const { task_type, mindmap_id = null, node_id = null, prompt, ragContext, source_text } = request;
  const node = node_id === null ? null : getStoredNode(node_id);
  const told = node && [node.title, node.content, buildNodeContext(mindmap_id, node.id, true)];
  const asked = [task_type, mindmap_id, node_id, prompt, ragContext, source_text, told];
  const key = questionKey(asked, provider);
  const same = requested.get(key);
  if (same) return same;
  const task = createTask(request);
  requested.set(key, task);
  startTask(task.id, provider)
    .catch((error) => log.error('[IPC] startTask background execution failed:', error))
    .finally(() => forgetRequest(task.id));
  return task;
}

/** Whoever asks for the same from now on wants it done. */
function forgetRequest(id: number): void {
  for (const [key, task] of requested) if (task.id === id) requested.delete(key);
}

export function createTask(input: TaskInput): Task {
  const { prompt, ragContext, mindmap_id = null, node_id = null, source_text } = input;
  const is_question = node_id !== null && getStoredNode(node_id)?.from_question === 1;
  const params = { prompt, ragContext, mindmap_id: mindmap_id ?? undefined, source_text, is_question };
  const task = insertTask(input.task_type, params, mindmap_id, node_id);
  broadcast('task:created', task);
  return task;
}

/** Runs an editor task to its end. A failure ends in the row and in `task:error`; only an unknown id rejects. */
export async function startTask(id: number, provider: AiProvider): Promise<void> {
  const task = getTaskById(id);
  if (!task) throw new Error(`Task ${id} not found`);
  const controller = new AbortController();
  abortControllers.set(id, controller);
  const node = task.node_id === null ? null : getStoredNode(task.node_id);
  const work = () => runEditorTask(task, node, provider, controller.signal);
  try {
    await runToEnd(id, controller.signal, work, (result) => landResult(task, result, node));
  } catch {
    // Told already.
  } finally {
    abortControllers.delete(id);
  }
}

/** Runs other AI work as a task. Its result or failure reaches the caller as it is. */
export async function runTracked<T>(
  taskType: TaskType,
  title: string,
  work: (taskId: number) => Promise<T>,
  { mindmapId = null, signal }: TrackedOptions = {},
): Promise<T> {
  const id = storeTogether(() => {
    const task = createTask({ task_type: taskType, prompt: title, mindmap_id: mindmapId });
    updateTask(task.id, { status: 'running', progress: 1 });
    broadcast('task:progress', { id: task.id, progress: 1 });
    return task.id;
  });
  return runToEnd(id, signal, () => work(id));
}

/** For tracked work that knows how far it is. */
export function reportProgress(id: number, progress: number): void {
  updateTask(id, { progress });
  broadcast('task:progress', { id, progress });
}

/** The model call under way ends, and with it the task as "stopped". */
export function stopTask(id: number): void {
  const controller = abortControllers.get(id);
  if (controller) {
    controller.abort(new Error('Task aborted'));
    forgetRequest(id);
    log.info(`[TaskManager] Task ${id} abort requested`);
  } else {
    log.warn(`[TaskManager] No running task ${id} to stop`);
  }
}

export function deleteTask(id: number): void {
  stopTask(id);
  deleteTaskRow(id);
}

/** `land` puts the result where it belongs: with it the task is done, and what it has made is there, or neither. */
async function runToEnd<T>(
  id: number,
  signal: AbortSignal | undefined,
  work: () => Promise<T>,
  land: (result: T) => Landing = () => ({}),
): Promise<T> {
  let result: T | undefined;
  if (signal) stopSignals.set(id, signal);
  try {
    const made = await work();
    result = made;
    storeTogether(() => {
      updateTask(id, { status: 'completed', progress: 100, completed_at: nowUnixSeconds(), ...stored(made) });
      const landing = land(made);
      broadcast('task:progress', { id, progress: 100 });
      broadcast('task:complete', { id, result, ...landing });
      if (landing.change) {
        keepModelStep(landing.change);
        announceChange(landing.change);
      }
      if (landing.mindmap) broadcast('mindmap:list-changed', null);
    });
    return made;
  } catch (error) {
    const status = signal?.aborted ? 'stopped' : 'failed';
    const message = failureMessage(error);
    log[status === 'stopped' ? 'info' : 'error'](`[TaskManager] Task ${id} ${status}: ${message}`);
    noteEnd(() => updateTask(id, { status, error_message: message }));
    // An answer without a place on the map is kept all the same: it was paid for.
    if (result !== undefined) noteEnd(() => updateTask(id, stored(result)));
    broadcast('task:error', { id, error: message });
    throw error;
  } finally {
    stopSignals.delete(id);
  }
}

const stored = (result: unknown) => (result === undefined ? {} : { result: JSON.stringify(result) });

async function runEditorTask(
  task: Task,
  node: StoredNode | null,
  provider: AiProvider,
  signal: AbortSignal,
): Promise<EditorResult> {
  const taskType = task.task_type as EditorTaskType;
  const input = JSON.parse(task.input_params) as Partial<TaskRequest>;
  const typed = input.prompt ?? '';
  const withAncestors = taskType === 'enrich' || taskType === 'correct';
  updateTask(task.id, { status: 'running' });
  broadcast('task:progress', { id: task.id, progress: 10 });
  const answer = await callEditorModel(
    taskType,
    {
      // What the user typed is a wish about a titled node; without one it names the topic.
      title: node?.title || typed,
      instruction: node?.title ? typed : undefined,
      content: node?.content ?? '',
      isQuestion: node?.from_question === 1,
      context: node ? buildNodeContext(task.mindmap_id, node.id, withAncestors) : undefined,
      ragContext: input.ragContext,
      sourceText: input.source_text,
    },
    provider,
    task.id,
  );
  failIfStopped(signal);
  const storedDeck = (node && getStoredNode(node.id)?.description) ?? '';
  const result = await finishEditorAnswer(taskType, answer, storedDeck, { provider, taskId: task.id });
  // Checks and repairs of diagrams can take minutes.
  failIfStopped(signal);
  // A new lecture leaves the title alone. The first answer to a question names it by what it is about.
  const keepsTitle = taskType === 'enrich' && (node?.from_question !== 1 || storedDeck !== '');
  return keepsTitle ? { ...result, title: undefined } : result;
}

function failIfStopped(signal: AbortSignal): void {
  if (signal.aborted) throw new Error('Task aborted');
}
