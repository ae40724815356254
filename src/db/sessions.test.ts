import { expect, it, vi } from 'vitest';
import { getDatabase } from './index.ts';
import { listSessionHistory } from './sessions.ts';
import { useTemporaryDatabase } from './temporaryDatabase.fixture.ts';

useTemporaryDatabase();

it('lists all classes without reading through their conversations', () => {
  const prepare = vi.spyOn(getDatabase(), 'prepare');
  listSessionHistory();
  const [[sql]] = prepare.mock.calls as [[string]];
  prepare.mockRestore();
  expect(getDatabase().prepare(`EXPLAIN QUERY PLAN ${sql}`).all()).toContainEqual(
    expect.objectContaining({ detail: expect.stringMatching(/ s USING COVERING INDEX/) }),
  );
});
