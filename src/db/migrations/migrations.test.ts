import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { expect, onTestFinished, test, vi } from 'vitest';
import { version } from '../../../package.json';
import { setLogSink } from '../../shared/log.ts';
import { insertFlashcard, setFlashcardsCollected } from '../cards/flashcards.ts';
import { getDatabase } from '../index.ts';
import { SCHEMA_SQL } from '../schema/schema.ts';
import { getSession, isCarded } from '../sessions.ts';
import { dumpDatabase, reopenDatabase, useTemporaryDatabase } from '../temporaryDatabase.fixture.ts';
import { tableExists } from './catalogue.ts';
import { runMigrations } from './migrations.ts';
import { rebuildTable } from './tables.ts';

const databaseFile = useTemporaryDatabase();

const NOON = Math.floor(new Date(2023, 10, 14, 12).getTime() / 1000);

/** A file as an early version left it: few columns, required references, vectors as text. */
const EARLY_FILE = `
  CREATE TABLE mindmaps (id INTEGER PRIMARY KEY AUTOINCREMENT, title TEXT NOT NULL, description TEXT DEFAULT '',
    visibility TEXT DEFAULT 'private', layout_mode TEXT DEFAULT 'hierarchical', view_state TEXT,
    created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL, version INTEGER DEFAULT 1);
  INSERT INTO mindmaps (id, title, created_at, updated_at) VALUES (4, '光学', 1, 2);

  CREATE TABLE nodes (id INTEGER PRIMARY KEY AUTOINCREMENT,
    mindmap_id INTEGER NOT NULL REFERENCES mindmaps(id) ON DELETE CASCADE,
    parent_id INTEGER REFERENCES nodes(id) ON DELETE CASCADE, node_type TEXT DEFAULT 'branch',
    title TEXT NOT NULL DEFAULT '', content TEXT DEFAULT '', description TEXT DEFAULT '', style TEXT DEFAULT '{}',
    pos_x REAL DEFAULT 0, pos_y REAL DEFAULT 0, level INTEGER DEFAULT 0, sort_order INTEGER DEFAULT 0,
    collapsed INTEGER DEFAULT 0, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL);
  INSERT INTO nodes (id, mindmap_id, title, created_at, updated_at) VALUES (9, 4, '折射', 1, 2);

  CREATE TABLE tasks (id INTEGER PRIMARY KEY AUTOINCREMENT,
    task_type TEXT NOT NULL CHECK (task_type IN ('generate', 'expand')), status TEXT DEFAULT 'pending',
    progress INTEGER DEFAULT 0, input_params TEXT DEFAULT '{}', result TEXT DEFAULT '{}',
    error_message TEXT DEFAULT '', mindmap_id INTEGER, node_id INTEGER, created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL, completed_at INTEGER);
  INSERT INTO tasks (id, task_type, result, created_at, updated_at) VALUES (3, 'expand', '{"nodes":[]}', 1, 2);

  CREATE TABLE documents (id INTEGER PRIMARY KEY AUTOINCREMENT, kb_id INTEGER NOT NULL, filename TEXT NOT NULL,
    file_type TEXT NOT NULL, file_size INTEGER DEFAULT 0, content_hash TEXT NOT NULL, status TEXT DEFAULT 'indexing',
    chunk_count INTEGER DEFAULT 0, error_message TEXT DEFAULT '', created_at INTEGER NOT NULL);
  INSERT INTO documents (id, kb_id, filename, file_type, content_hash, created_at) VALUES
    (1, 1, '旧.txt', 'txt', 'a', 10), (2, 2, '别处.txt', 'txt', 'b', 15), (3, 1, '新.txt', 'txt', 'c', 20);

  CREATE TABLE document_chunks (id INTEGER PRIMARY KEY AUTOINCREMENT, doc_id INTEGER NOT NULL,
    chunk_index INTEGER NOT NULL, content TEXT NOT NULL, token_count INTEGER DEFAULT 0, created_at INTEGER NOT NULL);
  INSERT INTO document_chunks (id, doc_id, chunk_index, content, created_at) VALUES
    (1, 1, 0, '光在界面上改变方向', 1), (2, 1, 1, '全反射只在一侧发生', 1), (3, 3, 0, '棱镜把白光分开', 1);
  CREATE TABLE chunk_embeddings (chunk_id INTEGER PRIMARY KEY, embedding TEXT NOT NULL, created_at INTEGER NOT NULL);
  INSERT INTO chunk_embeddings VALUES (1, '[3,4]', 7), (2, '[]', 7), (3, '[1,"2"]', 7);

  CREATE TABLE learning_courses (id INTEGER PRIMARY KEY AUTOINCREMENT, kb_id INTEGER NOT NULL, mindmap_id INTEGER NOT NULL,
    name TEXT NOT NULL, status TEXT DEFAULT 'active', created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL);
  INSERT INTO learning_courses VALUES (6, 1, 4, '光学入门', 'active', 1, 2);

  CREATE TABLE learning_segments (id INTEGER PRIMARY KEY AUTOINCREMENT, course_id INTEGER NOT NULL, doc_id INTEGER NOT NULL,
    chapter_index INTEGER NOT NULL, order_index INTEGER NOT NULL, title TEXT NOT NULL DEFAULT '',
    source_text TEXT NOT NULL DEFAULT '', learning_objective TEXT NOT NULL DEFAULT '',
    derivation_steps TEXT NOT NULL DEFAULT '[]', new_concepts TEXT NOT NULL DEFAULT '[]', status TEXT DEFAULT 'pending',
    created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL);
  INSERT INTO learning_segments (id, course_id, doc_id, chapter_index, order_index, title, created_at, updated_at) VALUES
    (1, 6, 3, 0, 0, '棱镜', 1, 1), (2, 6, 1, 0, 1, '全反射', 1, 1), (3, 6, 1, 0, 0, '折射', 1, 1);

  CREATE TABLE learning_sessions (id INTEGER PRIMARY KEY AUTOINCREMENT, course_id INTEGER NOT NULL,
    status TEXT DEFAULT 'active', current_segment_id INTEGER, current_step_index INTEGER DEFAULT 0,
    intermediate_conclusions TEXT NOT NULL DEFAULT '[]', prereq_probed_step INTEGER, created_at INTEGER NOT NULL,
    completed_at INTEGER);
  INSERT INTO learning_sessions (id, course_id, current_segment_id, created_at, completed_at) VALUES
    (1, 6, 3, 1, 50), (2, 6, 3, 1, 90), (3, 6, 3, 1, NULL);

  CREATE TABLE flashcards (id INTEGER PRIMARY KEY AUTOINCREMENT,
    course_id INTEGER NOT NULL REFERENCES learning_courses(id) ON DELETE CASCADE, node_id INTEGER,
    segment_id INTEGER NOT NULL, front TEXT NOT NULL, back TEXT NOT NULL, created_at INTEGER NOT NULL,
    unimportant INTEGER);
  INSERT INTO flashcards VALUES (1, 6, 9, 3, '问一', '答一', 1, 1), (2, 6, 9, 1, '问二', '答二', 1, NULL),
    (40, 6, 9, 1, '删掉的', '答', 1, 0);
  DELETE FROM flashcards WHERE id = 40;

  CREATE TABLE review_messages (id INTEGER PRIMARY KEY AUTOINCREMENT,
    card_id INTEGER NOT NULL REFERENCES flashcards(id) ON DELETE CASCADE, session_id INTEGER, course_id INTEGER,
    segment_id INTEGER, role TEXT NOT NULL, content TEXT NOT NULL, created_at INTEGER NOT NULL);
  INSERT INTO review_messages (id, card_id, course_id, role, content, created_at) VALUES
    (1, 1, 6, 'user', '为什么', ${NOON}), (2, 1, 6, 'assistant', '因为', ${NOON + 60}),
    (3, 1, 6, 'user', '还是不懂', ${NOON + 86_400});

  CREATE TABLE mastery_daily (day TEXT);
`;

function openFile(content: string): void {
  const file = new Database(databaseFile());
  file.pragma('foreign_keys = OFF');
  file.exec(content);
  file.close();
  getDatabase();
}

const openEarlyFile = () => openFile(EARLY_FILE);

function rows(sql: string): unknown[] {
  return getDatabase().prepare(sql).raw().all();
}

test('an early file keeps all its data and gets what later versions added', () => {
  openEarlyFile();
  expect(rows('SELECT id, title, archived FROM mindmaps')).toEqual([[4, '光学', 0]]);
  expect(rows('SELECT id, title, source_doc, no_cards, from_question, recall_score FROM nodes')).toEqual([
    [9, '折射', '', 0, 0, null],
  ]);
  expect(rows('SELECT id, task_type, result FROM tasks')).toEqual([[3, 'expand', '{"nodes":[]}']]);
  // The courses lack the texts of two documents.
  expect(rows('SELECT id, filepath, sort_order, is_partly_taught FROM documents ORDER BY id')).toEqual([
    [1, '', 1, 1],
    [2, '', 0, 0],
    [3, '', 0, 1],
  ]);
  expect(rows('SELECT id, kb_id, name FROM learning_courses')).toEqual([[6, 1, '光学入门']]);

  // One lesson for each segment, by document and position; sessions and cards know theirs.
  expect(rows('SELECT order_index, title, segment_refs FROM learning_lessons ORDER BY id')).toEqual([
    [0, '折射', '[{"segment_id":3,"role":"main","range_hint":""}]'],
    [1, '全反射', '[{"segment_id":2,"role":"main","range_hint":""}]'],
    [2, '棱镜', '[{"segment_id":1,"role":"main","range_hint":""}]'],
  ]);
  expect(rows('SELECT id, current_lesson_id, messages, attended_at FROM learning_sessions')).toEqual([
    [1, 1, '[]', 50],
    [2, 1, '[]', 90],
    [3, 1, '[]', null],
  ]);
  // Card 1 was unimportant, and belongs to the session that was completed last.
  expect(rows('SELECT id, front, session_id, lesson_id, importance, collected FROM flashcards')).toEqual([
    [1, '问一', 2, 1, 0, 0],
    [2, '问二', null, 3, 1, 0],
  ]);

  // The messages about one card become a thread for each day.
  expect(rows('SELECT id, session_id, node_id FROM review_messages')).toEqual([
    [1, 1, null],
    [2, 1, null],
    [3, 2, null],
  ]);
  expect(rows('SELECT id, card_id, round_id, course_id, lesson_session_id FROM review_sessions')).toEqual([
    [1, 1, NOON, 6, 2],
    [2, 1, NOON + 86_400, 6, 2],
  ]);

  const vectors = getDatabase().prepare('SELECT * FROM chunk_embeddings').all() as { embedding: Buffer }[];
  expect(vectors).toHaveLength(1);
  expect(vectors[0]).toMatchObject({ chunk_id: 1, dim: 2, model: '', created_at: 7 });
  expect([vectors[0]!.embedding.readFloatLE(0), vectors[0]!.embedding.readFloatLE(4)]).toEqual([
    Math.fround(0.6),
    Math.fround(0.8),
  ]);
  expect(rows(`SELECT chunk_id FROM chunk_fts WHERE chunk_fts MATCH '全反射'`)).toEqual([[2]]);
  expect(rows(`SELECT name FROM sqlite_master WHERE name = 'mastery_daily'`)).toEqual([]);
});

const RELEASES = join(import.meta.dirname, '../schema/releases');

test('the schema of this release is kept for the migrations of later ones', () => {
  const file = join(RELEASES, `${version}.sql`);
  const isKept = existsSync(file);
  const definitions = `SELECT sql FROM sqlite_master WHERE sql > '' AND name NOT GLOB 'sqlite_*' AND name NOT GLOB '*_fts_*'`;
  const schema = `${rows(definitions).join(';\n')};\n`;
  if (!isKept) writeFileSync(file, schema);
  expect(isKept, `${file} has just been written, and is to be committed`).toBe(true);
  expect(
    readFileSync(file, 'utf8'),
    `The schema has changed. If ${version} is released, raise the version in package.json; if not, delete ${file}. The next run of this test writes the new one`,
  ).toBe(schema);
});

const RELEASED = readdirSync(RELEASES).map((name) => [name, readFileSync(join(RELEASES, name), 'utf8')]);

test.each([['an early version', EARLY_FILE], ...RELEASED])(
  'a file of %s gets the columns and indexes of a new one, and its next opening changes nothing',
  (_, content) => {
    openFile(content!);
    expect(layout(getDatabase())).toEqual(layout(bringUpToDate(newFile())));
    const before = dumpDatabase();
    reopenDatabase();
    expect(dumpDatabase()).toEqual(before);
  },
);

test('a value that is new in any list is taken by older files too', () => {
  openFile(SCHEMA_SQL.replaceAll(/, '\w+'\)\)/g, '))'));
  const lists = (database: Pick<Database.Database, 'prepare'>) =>
    database
      .prepare(`SELECT sql FROM sqlite_master WHERE sql LIKE '%CHECK%' ORDER BY name`)
      .pluck()
      .all()
      .map((sql) => (sql as string).match(/CHECK .*/g));
  expect(lists(getDatabase())).toEqual(lists(bringUpToDate(newFile())));
});

function newFile(content = ''): Database.Database {
  const database = new Database(':memory:');
  onTestFinished(() => void database.close());
  database.pragma('foreign_keys = OFF');
  database.exec(content);
  return database;
}

function bringUpToDate(database: Database.Database): Database.Database {
  const hadLessons = tableExists(database, 'learning_lessons');
  database.exec(SCHEMA_SQL);
  runMigrations(database, { hadLessons, reportFts: () => {} });
  return database;
}

test('an update that is cut short anywhere is finished by the next start', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: NOON * 1000 });
  onTestFinished(() => {
    vi.useRealTimers();
    setLogSink(() => {});
  });
  // Each step tells of itself, often between two of its writes.
  const steps: string[] = [];
  setLogSink((_level, message) => steps.push(message));
  const finished = dumpDatabase(bringUpToDate(newFile(EARLY_FILE)));
  for (const step of steps) {
    const database = newFile(EARLY_FILE);
    setLogSink((_level, message) => {
      if (message === step) throw new Error('The program has ended');
    });
    try {
      bringUpToDate(database);
    } catch {}
    setLogSink(() => {});
    expect(dumpDatabase(bringUpToDate(database)), step).toEqual(finished);
  }
});

function layout(database: Pick<Database.Database, 'prepare' | 'pragma'>) {
  const names = database.prepare(
    `SELECT name FROM sqlite_master WHERE name NOT LIKE 'sqlite_%' ORDER BY name`,
  );
  return (names.pluck().all() as string[]).map((name) => {
    const columns = database.pragma(`table_info(${name})`) as { name: string }[];
    return [name, columns.map((column) => column.name).sort()];
  });
}

test('a rebuilt table keeps its ids, its id counter and the references to it', () => {
  openEarlyFile();
  expect(
    rows(
      `SELECT name, sql FROM sqlite_master WHERE sql LIKE '%\\_old%' ESCAPE '\\' OR sql LIKE '%\\_new%' ESCAPE '\\'`,
    ),
  ).toEqual([]);
  // Card 40 was deleted by the early version: what still points at it must not find another card.
  const card = insertFlashcard({ front: '新', back: '卡', question_type: 'true_false' });
  expect(card.id).toBe(41);
});

test('a rebuild that loses rows leaves the old table in place', () => {
  const database = getDatabase() as Database.Database;
  insertFlashcard({ front: '问', back: '答', question_type: 'true_false' });
  const failing = () =>
    rebuildTable(database, 'flashcards', () => {
      throw new Error('rows are missing');
    });
  expect(failing).toThrow('rows are missing');
  expect(rows('SELECT id, front FROM flashcards')).toEqual([[1, '问']]);
});

test('classes of earlier versions in which the learner has spoken are his', () => {
  const database = getDatabase();
  database.exec(
    `DROP INDEX idx_learning_sessions_attendance; ALTER TABLE learning_sessions DROP COLUMN attended_at`,
  );
  const said = (content: string, more = {}) => ({ role: 'user', content, ...more });
  const classes = [
    [said('开始上课'), { role: 'assistant', content: '先看。' }],
    [said('开始上课'), said('请接着讲', { llmLogId: 7 }), said('你往下讲吧')],
    [said('开始上课'), said('继续')],
    // One message is damaged.
    [said('开始上课'), '{"role', said('继续')],
  ];
  const insert = database.prepare(
    'INSERT INTO learning_sessions (course_id, messages, created_at) VALUES (1, ?, 60)',
  );
  for (const messages of [...classes.map((each) => JSON.stringify(each)), '[{']) insert.run(messages);
  reopenDatabase();
  expect(rows('SELECT id, attended_at FROM learning_sessions WHERE attended_at IS NOT NULL')).toEqual([
    [3, 60],
    [4, 60],
  ]);
});

test('classes that an earlier version has ended have their closing cards', () => {
  const database = getDatabase();
  database.exec(
    `ALTER TABLE learning_sessions DROP COLUMN carded_count;
     INSERT INTO learning_sessions (course_id, status, messages, created_at) VALUES
       (1, 'completed', '[{"role":"user"},{"role":"assistant"}]', 60), (1, 'active', '[{"role":"user"}]', 60)`,
  );
  reopenDatabase();
  expect([1, 2].map((id) => isCarded(getSession(id)!))).toEqual([true, false]);
});

test('only the places of lectures that can still be heard are kept', () => {
  const keep = getDatabase().prepare(`INSERT INTO app_settings (key, value) VALUES (?, 'null')`);
  for (const key of ['playback_scene_4', 'playback_scene_4_9', 'playback_rate']) keep.run(key);
  reopenDatabase();
  const keys = rows(`SELECT key FROM app_settings WHERE key LIKE 'playback%' ORDER BY key`);
  expect(keys).toEqual([['playback_rate'], ['playback_scene_4']]);
});

test('lessons that the learner deleted do not come back', () => {
  openEarlyFile();
  getDatabase().exec('DELETE FROM learning_lessons');
  reopenDatabase();
  expect(rows('SELECT * FROM learning_lessons')).toEqual([]);
});

test('cards belong to the lesson that teaches their segment, before one that only refers to it', () => {
  const database = getDatabase();
  const lesson = database.prepare(
    `INSERT INTO learning_lessons (id, course_id, order_index, segment_refs, created_at, updated_at)
     VALUES (?, 1, 0, ?, 1, 1)`,
  );
  lesson.run(5, '[{"segment_id":1,"role":"context"},{"segment_id":2,"role":"context"}]');
  lesson.run(6, 'not JSON');
  lesson.run(
    7,
    '[{"segment_id":1,"role":"main"},{"segment_id":2,"role":"context"},{"segment_id":"3","role":"main"}]',
  );
  for (const segment_id of [1, 2, 3]) {
    insertFlashcard({ front: '问', back: '答', question_type: 'true_false', segment_id });
  }
  reopenDatabase();
  expect(rows('SELECT segment_id, lesson_id FROM flashcards')).toEqual([
    [1, 7],
    [2, 5],
    [3, null],
  ]);
  // The three lessons shared one position.
  expect(rows('SELECT id, order_index FROM learning_lessons')).toEqual([
    [5, 0],
    [6, 1],
    [7, 2],
  ]);
});

test('cards leave review once, and those collected later stay', () => {
  const { id } = insertFlashcard({ front: '问', back: '答', question_type: 'true_false', collected: 1 });
  getDatabase().exec('DELETE FROM app_settings');
  reopenDatabase();
  expect(rows('SELECT collected FROM flashcards')).toEqual([[0]]);
  setFlashcardsCollected([id], true);
  reopenDatabase();
  expect(rows('SELECT collected FROM flashcards')).toEqual([[1]]);
});
