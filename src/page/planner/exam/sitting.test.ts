/*
 * Plays three writers of one exam paper: this window, another window through the shared draft, and
 * another device through the database. The steps build on each other, from an open paper over a
 * failed grading to a graded one, and end with what was never handed in.
 */
import { createRoot } from 'solid-js';
import { afterEach, expect, it } from 'vitest';
import { broadcast } from '../../../base/events.ts';
import { startTestHost } from '../../../bridge/testHost.fixture.ts';
import { createMindmap, createNode } from '../../../db/maps/mindmaps.ts';
import { failExam, getExam, handInExam, insertExam, saveExamGrades } from '../../../db/practice/exams.ts';
import { eventually } from '../../../shared/eventually.fixture.ts';
import { keepDraft, readDraft } from '../../ui/draft.ts';
import { createSitting, type Sitting } from './sitting.ts';

/**
 * Disposes the current sitting, which also removes its storage listener; otherwise an older
 * sitting would go on reacting to events.
 */
let leave = () => {};
afterEach(() => leave());

it('keeps what was written here of a paper that another device has handed in', async () => {
  startTestHost();
  const { id: mindmapId } = createMindmap({ title: '光合作用' });
  const node_id = createNode({ mindmap_id: mindmapId, title: '光反应' }).id;
  const questions = ['一', '二', '三', '四'].map((question) => ({ question, reference: '依据', node_id }));
  const { id } = insertExam(mindmapId, questions);
  // Starts as a newly opened dialog would, then waits for the phase, because the papers arrive
  // asynchronously.
  const sit = async (phase: ReturnType<Sitting['phase']>) => {
    leave();
    const sitting = createRoot((dispose) => {
      leave = dispose;
      return createSitting(mindmapId);
    });
    await eventually(() => expect(sitting.phase()).toBe(phase));
    return sitting;
  };
  const here = await sit('paper');
  here.write(1, '这里写的');
  // Another window of this browser, of which this one is told a moment later.
  keepDraft(`exam/${id}`, { ...readDraft<object>(`exam/${id}`), 3: '那里写的' });
  here.write(2, '两边一样');
  // Sent by hand, since a browser fires this event only in the windows that did not write.
  window.dispatchEvent(new Event('storage'));
  expect(here.answers()).toMatchObject({ 1: '这里写的', 3: '那里写的' });

  // What another device has handed in when nobody could grade it goes along with what is written here.
  handInExam(id, [{ ordinal: 4, answer: '手机上写的' }]);
  failExam(id, '没连上');
  broadcast('task:error', { id: 1, error: '没连上' });
  await eventually(() => expect(here.answers()[4]).toBe('手机上写的'));
  // Answers 1 to 3 come from the drafts and 4 from the hand-in.
  expect(here.writtenCount()).toBe(4);

  handInExam(id, [
    { ordinal: 2, answer: '两边一样' },
    { ordinal: 3, answer: '那里写的' },
  ]);
  saveExamGrades(id, [{ ordinal: 1, score: 0, feedback: '', card_id: null }], 0);

  // Also when the dialog is opened again.
  const later = await sit('confirm');
  later.showLastResult();
  // Answers 2 and 3 equal what was handed in and 4 has no draft here, so only 1 is left.
  expect(later.unsent(getExam(id)!)).toEqual({ 1: '这里写的' });
});
