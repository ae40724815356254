import Database from 'better-sqlite3';
import { expect, it } from 'vitest';
import { databaseFile, getDatabase } from '../db/index.ts';
import { untilFree } from '../db/otherPrograms.ts';
import { getExam, handInExam, insertExam } from '../db/practice/exams.ts';
import { useTemporaryDatabase } from '../db/temporaryDatabase.fixture.ts';
import { cleanUpInterruptedWork } from './interruptedWork.ts';

useTemporaryDatabase();

function leaveExam(): number {
  const { id } = insertExam(1, [{ node_id: 1, question: '为什么？', reference: '因为' }]);
  handInExam(id, [{ ordinal: 1, answer: '写了很久' }]);
  return id;
}

it('gives an exam back that was being graded, with all that was written, also where the tasks are damaged', () => {
  const id = leaveExam();
  getDatabase().exec('DROP TABLE tasks');
  cleanUpInterruptedWork();
  expect(getExam(id)).toMatchObject({ status: 'failed', answers: [{ answer: '写了很久' }] });
});

it('gives it back once another program lets go of the file, before other calls that wait for that go on', async () => {
  const id = leaveExam();
  const other = new Database(databaseFile());
  other.exec('BEGIN IMMEDIATE');
  void cleanUpInterruptedWork();
  const call = untilFree().then(() => getExam(id));
  expect(getExam(id)).toMatchObject({ status: 'grading' });
  other.close();
  expect(await call).toMatchObject({ status: 'failed' });
});
