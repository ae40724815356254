import { expect, it } from 'vitest';
import { getDatabase } from '../db/index.ts';
import { getExam, handInExam, insertExam } from '../db/practice/exams.ts';
import { useTemporaryDatabase } from '../db/temporaryDatabase.fixture.ts';
import { cleanUpInterruptedWork } from './interruptedWork.ts';

useTemporaryDatabase();

it('gives an exam back that was being graded, with all that was written, also where the tasks are damaged', () => {
  const { id } = insertExam(1, [{ node_id: 1, question: '为什么？', reference: '因为' }]);
  handInExam(id, [{ ordinal: 1, answer: '写了很久' }]);
  getDatabase().exec('DROP TABLE tasks');
  cleanUpInterruptedWork();
  expect(getExam(id)).toMatchObject({ status: 'failed', answers: [{ answer: '写了很久' }] });
});
