import { writeFileSync } from 'node:fs';
import Database from 'better-sqlite3';
import { afterEach, expect, it } from 'vitest';
import { finishImport, importPart } from '../../db/maps/imports.ts';
import { createMindmap, listMindmaps, readMindmap } from '../../db/maps/mindmaps.ts';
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

it('begins a call anew that has written nothing, and repeats no write', async () => {
  const call = (titles: string[]) =>
    guarded('db:createMindmap', async () => {
      for (const title of titles) {
        if (title === '二') other.exec('BEGIN IMMEDIATE');
        createMindmap({ title });
        await null;
      }
    })();
  listMindmaps();
  other = new Database(databaseFile());
  other.exec('BEGIN IMMEDIATE');
  const waiting = call(['一']);
  other.exec('COMMIT');
  await waiting;
  await expect(call(['甲', '二'])).rejects.toThrow('另一个程序正占着数据文件');
  other.exec('COMMIT');
  expect(listMindmaps().map(({ title }) => title)).toEqual(['甲', '一']);
});

it('goes on with an import when another program has let go of the file', async () => {
  const bringIn = guarded('db:importPart', importPart) as typeof importPart;
  const nodes = [{ parent: null, title: '光' }];
  const id = bringIn(null, { mindmap: { title: '光合作用' }, nodes, edges: [] });
  other = new Database(databaseFile());
  other.exec('BEGIN IMMEDIATE');
  const waiting = bringIn(id, { nodes, edges: [] });
  other.exec('COMMIT');
  await waiting;
  const [map] = finishImport(id);
  expect(readMindmap(map!.id)!.nodes).toHaveLength(2);
});

it('tells at every call where the data lies when its file is no database', () => {
  writeFileSync(databaseFile(), 'A'.repeat(8192));
  const list = guarded('db:listMindmaps', listMindmaps);
  for (const _ of [1, 2]) expect(list).toThrow('数据库文件坏了或读不到');
});
