/**
 * Gives every piece of AI work a task that pages can watch: a row, and the events `task:created`, `task:progress` and
 * `task:complete` or `task:error`. The editor's tasks run here; other features bring their work to `runTracked`.
 */

import { type EventWindow, focusedOrFirstWindow, sendToWindowAndStreams } from '../base/events.ts';
import { getDatabase } from '../db/index.ts';
import { nowUnixSeconds } from '../db/time.ts';
import { errorMessage } from '../shared/errorMessage.ts';
import { log } from '../shared/log.ts';
import type { AiProvider } from '../shared/records/provider.ts';
import type { EditorTaskType, Task, TaskRequest, TaskType } from '../shared/records/task.ts';
import { callEditorModel } from './editorCall.ts';
import { buildNodeContext } from './nodeContext.ts';
import { finishEditorAnswer } from './taskResults.ts';
import { deleteTaskRow, getTaskById, insertTask, updateTask } from './taskRows.ts';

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

export function createTask(input: TaskInput, window: EventWindow | null = focusedOrFirstWindow()): Task {
  const { prompt, ragContext, mindmap_id = null, node_id = null, source_text } = input;
  const is_question = node_id !== null && readTaskNode(node_id)?.from_question === 1;
  const params = { prompt, ragContext, mindmap_id: mindmap_id ?? undefined, source_text, is_question };
  const task = insertTask(input.task_type, params, mindmap_id, node_id);
  sendToWindowAndStreams(window, 'task:created', task);
  return task;
}

/** Runs an editor task to its end. A failure ends in the row and in `task:error`; only an unknown id rejects. */
export async function startTask(id: number, provider: AiProvider, window: EventWindow | null): Promise<void> {
  const task = getTaskById(id);
  if (!task) throw new Error(`Task ${id} not found`);
  updateTask(id, { status: 'running', progress: 0 });
  const controller = new AbortController();
  abortControllers.set(id, controller);
  try {
    await runToEnd(id, window, controller.signal, () =>
      runEditorTask(task, provider, window, controller.signal),
    );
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
  const window = focusedOrFirstWindow();
  const { id } = createTask({ task_type: taskType, prompt: title, mindmap_id: mindmapId }, window);
  updateTask(id, { status: 'running', progress: 1 });
  sendToWindowAndStreams(window, 'task:progress', { id, progress: 1 });
  return runToEnd(id, window, signal, () => work(id));
}

/** For tracked work that knows how far it is. */
export function reportProgress(id: number, progress: number): void {
  updateTask(id, { progress });
  sendToWindowAndStreams(focusedOrFirstWindow(), 'task:progress', { id, progress });
}

/** The model call under way isn't cut off; the task ends as "stopped" when it returns. */
export function stopTask(id: number): void {
  const controller = abortControllers.get(id);
  if (controller) {
    controller.abort();
    log.info(`[TaskManager] Task ${id} abort requested`);
  } else {
    log.warn(`[TaskManager] No running task ${id} to stop`);
  }
}

export function deleteTask(id: number): void {
  stopTask(id);
  deleteTaskRow(id);
}

async function runToEnd<T>(
  id: number,
  window: EventWindow | null,
  signal: AbortSignal | undefined,
  work: () => Promise<T>,
): Promise<T> {
  try {
    const result = await work();
    updateTask(id, {
      status: 'completed',
      progress: 100,
      completed_at: nowUnixSeconds(),
      ...(result !== undefined && { result: JSON.stringify(result) }),
    });
    sendToWindowAndStreams(window, 'task:progress', { id, progress: 100 });
    sendToWindowAndStreams(window, 'task:complete', { id, result });
    return result;
  } catch (error) {
    const status = signal?.aborted ? 'stopped' : 'failed';
    const message = errorMessage(error);
    log[status === 'stopped' ? 'info' : 'error'](`[TaskManager] Task ${id} ${status}: ${message}`);
    updateTask(id, { status, error_message: message });
    sendToWindowAndStreams(window, 'task:error', { id, error: message });
    throw error;
  }
}

async function runEditorTask(
  task: Task,
  provider: AiProvider,
  window: EventWindow | null,
  signal: AbortSignal,
): Promise<unknown> {
  const taskType = task.task_type as EditorTaskType;
  const input = JSON.parse(task.input_params) as Partial<TaskRequest>;
  const typed = input.prompt ?? '';
  const node = task.node_id === null ? null : readTaskNode(task.node_id);
  const withAncestors = taskType === 'enrich' || taskType === 'correct';
  sendToWindowAndStreams(window, 'task:progress', { id: task.id, progress: 10 });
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
  const storedDeck = (node && readTaskNode(node.id)?.description) ?? '';
  const result = await finishEditorAnswer(taskType, answer, storedDeck, { provider, taskId: task.id });
  // Checks and repairs of diagrams can take minutes.
  failIfStopped(signal);
  return result;
}

function failIfStopped(signal: AbortSignal): void {
  if (signal.aborted) throw new Error('Task aborted');
}

interface TaskNode {
  id: number;
  title: string;
  content: string | null;
  description: string | null;
  from_question: number;
}

function readTaskNode(id: number): TaskNode | null {
  const row = getDatabase()
    .prepare('SELECT id, title, content, description, from_question FROM nodes WHERE id = ?')
    .get(id);
  return (row as TaskNode | undefined) ?? null;
}
