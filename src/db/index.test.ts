import Database from 'better-sqlite3';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setLogSink } from '../shared/log.ts';
import { deleteAgent, listAgents } from './agents.ts';
import { closeDatabase, getDatabase, isFtsAvailable } from './index.ts';
import { dumpDatabase, reopenDatabase, useTemporaryDatabase } from './temporaryDatabase.fixture.ts';

const databaseFile = useTemporaryDatabase();

let lines: string[] = [];
beforeEach(() => {
  lines = [];
  setLogSink((_level, message) => lines.push(message));
});
afterEach(() => setLogSink(() => {}));

test('a new file gets the whole schema, the agents and the marker', () => {
  const database = getDatabase();
  const tables = database
    .prepare(
      `SELECT name FROM sqlite_master
       WHERE type = 'table' AND name NOT LIKE 'sqlite_%' AND name NOT LIKE 'chunk_fts_%'`,
    )
    .pluck()
    .all();
  expect(tables).toHaveLength(37);
  expect(tables).toContain('chunk_fts');
  expect(isFtsAvailable()).toBe(true);
  expect(database.pragma('foreign_keys', { simple: true })).toBe(0);
  expect(listAgents().map(({ id, voice }) => [id, voice])).toEqual(
    [1, 2, 3, 4, 5, 6, 7, 8].map((id) => [id, '']),
  );
  expect(
    database
      .prepare('SELECT value FROM app_settings WHERE key = ?')
      .pluck()
      .get('flashcards_collected_backfilled_v2'),
  ).toBe('1');
});

/** Makes the next opening begin with this setting. */
function openNextWith(setting: string): void {
  const { pragma } = Database.prototype;
  const setUp = vi.spyOn(Database.prototype, 'pragma');
  setUp.mockImplementationOnce(function (this: Database.Database, ...args) {
    setUp.mockRestore();
    pragma.call(this, setting);
    return pragma.apply(this, args);
  });
}

test('a new file whose disk is full gets everything once there is room', () => {
  for (const pages of [2, 40]) {
    openNextWith(`max_page_count = ${pages}`);
    expect(getDatabase).toThrow('full');
  }
  expect(listAgents()).toHaveLength(8);
});

test('an older file is brought up to date once its disk has room and no other program holds it', () => {
  getDatabase().exec('DROP TABLE exams; ALTER TABLE documents DROP COLUMN notice; VACUUM');
  closeDatabase();
  openNextWith('max_page_count = 1');
  expect(getDatabase).toThrow('full');
  const other = new Database(databaseFile());
  other.exec('BEGIN IMMEDIATE');
  expect(getDatabase).toThrow('locked');
  other.close();
  expect(getDatabase().prepare('SELECT notice FROM documents').all()).toEqual([]);
  // Less than the start waits for another program: whoever comes after it is told at once.
}, 4000);

test('a file that is up to date can be used while another program holds it', () => {
  getDatabase();
  closeDatabase();
  const other = new Database(databaseFile());
  other.exec('BEGIN IMMEDIATE');
  openNextWith('busy_timeout = 0');
  expect(listAgents()).toHaveLength(8);
  expect(isFtsAvailable()).toBe(true);
  other.close();
});

test('a second opening changes no row and has nothing to migrate', () => {
  getDatabase();
  const before = dumpDatabase();
  lines = [];
  reopenDatabase();
  expect(dumpDatabase()).toEqual(before);
  expect(lines.filter((line) => line.includes('Migration'))).toEqual([
    '[DB] Migration: flashcards.collected 就位（默认未收藏，存量卡也要重新收进复习）',
  ]);
});

test('the factory agents return only when all agents are gone', () => {
  getDatabase();
  for (const id of [2, 3, 4, 5, 6, 7, 8]) deleteAgent(id);
  reopenDatabase();
  expect(listAgents().map(({ id }) => id)).toEqual([1]);
  deleteAgent(1);
  reopenDatabase();
  expect(listAgents().map(({ id }) => id)).toEqual([9, 10, 11, 12, 13, 14, 15, 16]);
});

test('a failing step reaches the first caller; the connection serves the others', () => {
  const damaged = new Database(databaseFile());
  damaged.exec('CREATE TABLE nodes (id INTEGER PRIMARY KEY)');
  damaged.close();
  expect(getDatabase).toThrow(/mindmap_id/);
  lines = [];
  expect(getDatabase().prepare('SELECT COUNT(*) FROM mindmaps').pluck().get()).toBe(0);
  expect(lines).toEqual([]);
  // FULL: an acknowledged write outlives a power cut.
  expect(getDatabase().pragma('synchronous', { simple: true })).toBe(2);
});

test('a row whose commit fails is not told as written', () => {
  const database = getDatabase();
  database.pragma('foreign_keys = ON');
  database.exec(
    `CREATE TABLE shelves (id INTEGER PRIMARY KEY);
     CREATE TABLE books (id INTEGER PRIMARY KEY, shelf REFERENCES shelves DEFERRABLE INITIALLY DEFERRED);`,
  );
  // Checked at the commit, which is where a full disk refuses too.
  expect(() => database.prepare('INSERT INTO books (shelf) VALUES (7) RETURNING id').get()).toThrow(
    'FOREIGN',
  );
});
