import { writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import Database from 'better-sqlite3';
import { expect, it, vi } from 'vitest';
import { closeDatabase, getDatabase } from './index.ts';
import { failDocument, getDocument, insertDocument, setDocumentStatus } from './knowledge/documents.ts';
import { listEarlierMessages } from './learnerMessages.ts';
import { createMindmap, listMindmaps, updateMindmap } from './maps/mindmaps.ts';
import { appendMessages, insertSession, listSessions } from './sessions.ts';
import { explainStorageFailure, noteEnd } from './storageFailure.ts';
import { useTemporaryDatabase } from './temporaryDatabase.fixture.ts';
import { failUnanswered } from './unanswered.ts';

const databaseFile = useTemporaryDatabase();

it('lists every map though one has an impossible date', () => {
  const { id } = createMindmap({ title: '坏了一格' });
  createMindmap({ title: '好的' });
  for (const date of [9e17, 'abc']) {
    getDatabase().prepare('UPDATE mindmaps SET updated_at = ? WHERE id = ?').run(date, id);
    expect(listMindmaps().map((map) => map.title)).toContain('好的');
  }
});

it('lists every class though one is damaged, and lets that one go on', () => {
  const session = {
    course_id: 1,
    current_lesson_id: 1,
    current_segment_id: 1,
    mindmap_id: 1,
    agent_id: null,
  };
  const [{ id }, other] = [insertSession(session), insertSession(session)];
  getDatabase()
    .prepare(`UPDATE learning_sessions SET messages = '[{', unanswered = '{"id' WHERE id = ?`)
    .run(id);
  expect(listSessions(1)).toHaveLength(2);
  failUnanswered('应用中断');
  expect(appendMessages(id, [{ role: 'user', content: '继续' }])).toHaveLength(1);
  getDatabase()
    .prepare('UPDATE learning_sessions SET attended_at = 1, messages = ? WHERE id = ?')
    .run('[null, {"role":"user"}, {"role":"user","content":"我怕公式"}]', id);
  expect(listEarlierMessages(other).map(({ message }) => message.content)).toEqual(['我怕公式']);
});

it('writes down how work has ended once another program lets go of the database', () => {
  const { id } = createMindmap({ title: '在做' });
  vi.useFakeTimers();
  const other = new Database(databaseFile());
  other.exec('BEGIN IMMEDIATE');
  noteEnd(() => updateMindmap({ id, title: '没做成' }));
  expect(listMindmaps()[0]!.title).toBe('在做');
  other.exec('COMMIT');
  other.close();
  vi.runAllTimers();
  vi.useRealTimers();
  expect(listMindmaps()[0]!.title).toBe('没做成');
});

it('leaves a document alone that was read after all before its failure could be written down', () => {
  const file = { filepath: '/a.txt', filename: 'a.txt', file_type: 'txt', file_size: 1 };
  const { id } = insertDocument(1, file, '')!;
  setDocumentStatus(id, 'ready');
  noteEnd(() => failDocument(id, '没读成'));
  expect(getDocument(id)).toMatchObject({ status: 'ready', error_message: '' });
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
