import { expect, test } from 'vitest';
import { listPromptOverrides, promptOverrideStore, putPromptOverride } from './promptOverrides.ts';
import { useTemporaryDatabase } from './temporaryDatabase.fixture.ts';

useTemporaryDatabase();

test('each block has one override, listed by prompt and block', () => {
  const { list, put, remove } = promptOverrideStore;
  put('b.two', 'b', { text: '旧', factoryHash: '1' });
  put('b.two', 'b', { text: '新', factoryHash: '2' });
  put('b.one', 'b', { text: '一', factoryHash: '3' });
  put('a.x', 'a', { text: '甲', factoryHash: '4' });
  expect(list()).toEqual([
    { blockId: 'a.x', specId: 'a', text: '甲', factoryHash: '4' },
    { blockId: 'b.one', specId: 'b', text: '一', factoryHash: '3' },
    { blockId: 'b.two', specId: 'b', text: '新', factoryHash: '2' },
  ]);
  remove('a.x');
  remove('a.x');
  expect(list()).toHaveLength(2);
});

test('an override without a time gets the current one', () => {
  putPromptOverride({ blockId: 'x', specId: 'x', text: '', factoryHash: '', updatedAt: 0 });
  putPromptOverride({ blockId: 'y', specId: 'y', text: '', factoryHash: '', updatedAt: 5 });
  const [now, given] = listPromptOverrides().map(({ updatedAt }) => updatedAt);
  expect(Math.abs(now! - Date.now() / 1000)).toBeLessThan(5);
  expect(given).toBe(5);
});
