import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cleanupExpired, finishLog, getLogById, getLogsByTaskId, startLog } from '../db/callLog.ts';
import { getDatabase } from '../db/index.ts';
import { getTasks, updateTask } from '../db/tasks.ts';
import { type Engine, startEngine } from './engine.fixture.ts';
import { AI_CALL_TIMEOUT_MS, executeRawWithLog, UnusableAnswer } from './modelCall.ts';
import { createTask } from './tasks.ts';

let engine: Engine;
beforeEach(async () => {
  engine = await startEngine();
});
afterEach(async () => {
  vi.useRealTimers();
  await engine.close();
});

const options = { model: 'ok', result_schema: { type: 'object', required: ['reply', 'step'] } };

test.each([
  ['a fitting object', '{"reply":"甲","step":1}', { reply: '甲', step: 1 }, null],
  ['prose', '你好', '你好', null],
  ['an object without a field', '{"reply":"\\frac"}', { reply: '\\frac', answer: '\\frac' }, ' (salvaged)'],
  ['an object without a text', '{"step":1}', { step: 1 }, ' (salvaged)'],
  ['a cut-off object', '{"reply":"甲', '{"reply":"甲', ''],
  ['nothing', '', null, null],
])('%s comes back as a value and leaves one log row', async (_, reply, expected, problem) => {
  engine.model.answer = () => reply;
  const call = await executeRawWithLog(engine.provider('ok'), [{ role: 'user', content: '问' }], options);
  expect(call.value).toEqual(expected);
  expect(getLogById(call.logId!)).toMatchObject({
    task_id: null,
    task_type: 'raw',
    provider_name: '假模型',
    prompt: '[User]\n问',
    response: reply || '(empty response)',
    status: problem === null ? 'success' : 'failed',
    error_message: problem === null ? '' : expect.stringContaining(`JSON parse fallback${problem}: `),
  });
});

test('a refused call throws, and a silent one gives up after its time', async () => {
  const messages = [{ role: 'user' as const, content: '问' }];
  await expect(
    executeRawWithLog(engine.provider('refuse-429'), messages, { model: 'refuse-429' }, 7),
  ).rejects.toThrow('HTTP 429');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const silent = executeRawWithLog(engine.provider('slow-60000'), messages, { model: 'slow-60000' }, 7);
  // The service is there: a shorter text may be answered in time.
  const rejection = expect(silent).rejects.toBeInstanceOf(UnusableAnswer);
  await vi.advanceTimersByTimeAsync(AI_CALL_TIMEOUT_MS);
  await rejection;
  expect(getLogsByTaskId(7)).toMatchObject([
    { status: 'failed', response: '', total_tokens: null, error_message: expect.stringContaining('429') },
    { status: 'failed', response: '', total_tokens: null, error_message: 'AI 等待超过 600 秒未返回' },
  ]);
});

test('a call whose start could not be logged still leaves one complete row', () => {
  const call = { task_id: 3, task_type: 'raw', provider_name: 'P', model_id: 'm', prompt: '问' };
  finishLog(null, call, { success: true, response: '答', error_message: '', duration_ms: 5 });
  const [row, ...others] = getLogsByTaskId(3);
  expect(row).toMatchObject({
    prompt: '问',
    response: '答',
    status: 'success',
    completed_at: row!.created_at,
  });
  expect(others).toEqual([]);
});

test('the clean-up takes old calls and old finished tasks, never an old task that runs', async () => {
  for (const status of ['completed', 'running', 'completed'] as const) {
    const { id } = createTask({ task_type: 'exam' });
    updateTask(id, { status });
    startLog({ task_id: id, task_type: 'exam', provider_name: '', model_id: '', prompt: '' });
  }
  for (const table of ['tasks', 'llm_logs']) {
    getDatabase().exec(`UPDATE ${table} SET created_at = created_at - 8 * 86400 WHERE id < 3`);
  }
  expect(await cleanupExpired()).toEqual({ logs: 2, tasks: 1 });
  expect(getTasks().map((task) => task.id)).toEqual([3, 2]);
});
