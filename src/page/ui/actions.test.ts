import { createRoot, createSignal } from 'solid-js';
import { afterEach, expect, it, vi } from 'vitest';
import { createActions } from './actions.ts';
import { usePoll } from './poll.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('does one thing at a time, and tells what went wrong until the next try', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const changes = createActions();
  let fail = (_reason: Error) => {};
  const first = changes.run('delete card', () => new Promise((_, reject) => (fail = reject)));
  expect(changes.busy).toBe(true);
  expect(await changes.run('delete card', () => log.mockReset())).toBe(false);

  const cause = new Error("Error invoking remote method 'review:delete': Error: 卡不在了");
  fail(cause);
  expect(await first).toBe(false);
  expect([changes.busy, changes.error]).toEqual([false, '卡不在了']);
  expect(log).toHaveBeenCalledWith('Failed to delete card:', cause);

  expect(await changes.run('delete card', () => {})).toBe(true);
  expect(changes.error).toBe('');
  await changes.run(
    'delete card',
    () => Promise.reject(''),
    (reason) => reason || '删除失败，请重试',
  );
  expect(changes.error).toBe('删除失败，请重试');
});

it('asks again and again while there is something to wait for, and never twice at once', async () => {
  vi.useFakeTimers();
  const [wanted, setWanted] = createSignal(false);
  const answers: (() => void)[] = [];
  const leave = createRoot((dispose) => {
    usePoll(1000, () => new Promise<void>((answer) => answers.push(answer)), wanted);
    return dispose;
  });
  await vi.advanceTimersByTimeAsync(3000);
  expect(answers).toHaveLength(0);
  setWanted(true);
  await vi.advanceTimersByTimeAsync(3000);
  expect(answers).toHaveLength(1);
  answers[0]!();
  await vi.advanceTimersByTimeAsync(1000);
  expect(answers).toHaveLength(2);
  answers[1]!();
  leave();
  await vi.advanceTimersByTimeAsync(3000);
  expect(answers).toHaveLength(2);
});
