import { writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { expect, it } from 'vitest';
import { closeDatabase, getDatabase } from './index.ts';
import { createMindmap, listMindmaps } from './maps/mindmaps.ts';
import { explainStorageFailure } from './storageFailure.ts';
import { useTemporaryDatabase } from './temporaryDatabase.fixture.ts';

const databaseFile = useTemporaryDatabase();

it('lists every map though one has an impossible date', () => {
  const { id } = createMindmap({ title: '坏了一格' });
  createMindmap({ title: '好的' });
  for (const date of [9e17, 'abc']) {
    getDatabase().prepare('UPDATE mindmaps SET updated_at = ? WHERE id = ?').run(date, id);
    expect(listMindmaps().map((map) => map.title)).toContain('好的');
  }
});

it('tells where the data lies when the file cannot be read', () => {
  closeDatabase();
  writeFileSync(databaseFile(), 'A'.repeat(8192));
  let failure: unknown;
  try {
    listMindmaps();
  } catch (error) {
    failure = explainStorageFailure(error);
  }
  expect((failure as Error).message).toContain(dirname(databaseFile()));
  expect(explainStorageFailure(Object.assign(new Error('ENOSPC: …'), { code: 'ENOSPC' }))).toMatchObject({
    message: expect.stringContaining('磁盘满了'),
  });
  const other = new Error('Node not found: 3');
  expect(explainStorageFailure(other)).toBe(other);
});
