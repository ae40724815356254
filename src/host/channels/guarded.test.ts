import Database from 'better-sqlite3';
import { afterEach, expect, it } from 'vitest';
import { createMindmap, listMindmaps } from '../../db/maps/mindmaps.ts';
import { useTemporaryDatabase } from '../../db/temporaryDatabase.fixture.ts';
import { guarded } from './guarded.ts';

const databaseFile = useTemporaryDatabase();
let other: Database.Database;
afterEach(() => other.close());

it('lets a write wait for another program while reading goes on', async () => {
  const create = guarded('db:createMindmap', createMindmap);
  const list = guarded('db:listMindmaps', listMindmaps);
  expect(list()).toEqual([]);
  other = new Database(databaseFile());
  other.exec('BEGIN IMMEDIATE');

  const start = performance.now();
  const created = create({ title: '光合作用' } as never);
  expect(list()).toEqual([]);
  // A statement that waits by itself takes five seconds before it gives up.
  expect(performance.now() - start).toBeLessThan(2500);
  other.exec('COMMIT');
  await expect(created).resolves.toMatchObject({ title: '光合作用' });
  expect(list()).toHaveLength(1);
});
