import { createRoot, createSignal } from 'solid-js';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type FakeModelProvider, fakeProvider, startModelProvider } from '../../../fakes/modelProvider.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import { openTestMap, type TestMap } from '../workspace/scope.fixture.ts';
import { createQuestions, type Questions, type ReviewSubject } from './questions.ts';

let model: FakeModelProvider;
let map: TestMap;
let questions: Questions;
let review: (title: 'A' | 'B') => void;
let leave: () => void;
let openAgain: () => void;
beforeEach(async () => {
  model = await startModelProvider();
  map = await openTestMap();
  await desktopAPI.settings.saveProvider(fakeProvider(model));
  const subjectOf = (title: 'A' | 'B'): ReviewSubject => ({
    kind: 'node',
    id: Number(map.keys[title]),
    title,
    mindmapId: map.mindmap.id,
  });
  openAgain = () =>
    createRoot((dispose) => {
      const [subject, setSubject] = createSignal(subjectOf('A'));
      leave = dispose;
      review = (title) => setSubject(subjectOf(title));
      questions = createQuestions(subject);
    });
  openAgain();
});
afterEach(async () => {
  leave();
  await model.close();
});

const text = { kind: 'pasted' as const, title: '讲义', text: '光合作用' };
const ask = async (question: string) => {
  questions.setDraft(question);
  return questions.ask();
};

it('takes a material along with the questions on its subject, and no further', async () => {
  model.answer = () => ({ answer: '因为有光。' });
  questions.setPending([text]);
  expect(await ask('为什么？')).toBe(true);
  expect(questions.thread()).toMatchObject([
    { content: '为什么？', materials: [{ title: '讲义', chars: 4 }] },
    { content: '因为有光。' },
  ]);
  expect([questions.draft(), questions.pending(), questions.attached().length]).toEqual(['', [], 1]);

  questions.setPending([text]);
  review('B');
  expect(questions.pending()).toEqual([]);
  await eventually(() => expect(questions.thread()).toEqual([]));
  expect(questions.attached()).toEqual([]);
});

it('reads the questions on the present subject alone', async () => {
  const read = vi.spyOn(desktopAPI.review, 'messages');
  review('B');
  await eventually(() => expect(read).toHaveBeenCalledTimes(2));
  for (const [filter] of read.mock.calls) expect(filter).toMatchObject({ node_id: Number(map.keys.B) });
});

it('gives the question back when it was not answered, with the reason', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  model.answer = () => ({ answer: '' });
  questions.setPending([text]);
  expect(await ask('为什么？')).toBe(false);
  expect(questions.asking.error).toBe('提问失败，请重试：答疑返回了空回答，请重试');
  expect([questions.draft(), questions.pending()]).toEqual(['为什么？', [text]]);
});

it('tells the page which nodes the answers have changed', async () => {
  await questions.sync();
  expect(questions.report().note).toBe('这一轮还没问过问题：先在下方提问，再回来整理导图。');

  model.answer = (prompt) =>
    prompt.startsWith('{"chat_threads"')
      ? { reply: '好了。', node_proposals: [{ type: 'create', title: '新', parent_id: Number(map.keys.A) }] }
      : { answer: '因为有光。' };
  questions.setPending([text]);
  await ask('为什么？');
  leave();
  openAgain();
  const synced = vi.fn();
  window.addEventListener('mindmap-synced', synced, { once: true });
  await questions.sync();
  expect(synced.mock.calls[0]![0].detail).toMatchObject({
    mindmap_id: map.mindmap.id,
    changes: [{ type: 'create', title: '新' }],
  });
  expect(questions.report()).toMatchObject({ reply: '好了。', note: expect.stringContaining('新增1') });
  expect(questions.attached()).toEqual([]);

  await questions.sync();
  expect(questions.report().note).toContain('刚刚已经整理过了');
  await ask('然后呢？');
  expect(questions.report().note).toBe('');
});
