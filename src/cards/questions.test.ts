import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { type Engine, startEngine } from '../ai/engine.fixture.ts';
import { addLesson, courseWithTexts } from '../course/course.fixture.ts';
import { createAgent } from '../db/agents.ts';
import { insertFlashcard } from '../db/cards/flashcards.ts';
import { deleteMaterial, listMaterials, listReviewMessages } from '../db/cards/questions.ts';
import { insertRecallAttempt } from '../db/practice/recallAttempts.ts';
import { appendMessages, insertSession } from '../db/sessions.ts';
import type { MindmapNode } from '../shared/records/mindmap.ts';
import { removeCards } from './cardChanges.ts';
import { clipMaterials, readMaterial } from './materials.ts';
import { ask } from './questions.ts';

const ROUND = 1_735_000_000_000;
let engine: Engine;
let node: MindmapNode;
beforeEach(async () => {
  engine = await startEngine();
  engine.provider('ok');
  engine.model.answer = () => ({ answer: '因为有水。' });
  node = engine.node({ title: '光反应', content: '在膜上' });
});
afterEach(() => engine.close());

const asked = () => engine.model.requests.map(({ body }) => JSON.parse(body.messages.at(-1)!.content));
const askNode = (question: string, more = {}) =>
  ask({ node_id: node.id, round_id: ROUND, question, ...more });
const card = (more = {}) =>
  insertFlashcard({
    front: '氧气来自水',
    back: '同位素',
    correct_answer: '对',
    question_type: 'true_false',
    ...more,
  });

describe('materials', () => {
  it('go along as far as they fit', () => {
    const texts = [25_000, 8_000, 5_000, 2_000].map((length) => ({ text: '字'.repeat(length) }));
    expect(clipMaterials(texts).map(({ text }) => text.length)).toEqual([20_000, 8_000, 2_000]);
    expect(
      clipMaterials([{ text: ' ' }, { kind: 'file', text: '甲' }, { title: ' 讲义 ', text: '乙' }]),
    ).toEqual([
      { kind: 'file', title: '上传的文档', text: '甲' },
      { kind: 'pasted', title: '讲义', text: '乙' },
    ]);
  });

  it.each(['讲义.txt', '1735516800000-1a2b3c4d-讲义.txt', 'C:\\Users\\me\\讲义.txt'])(
    'are called by the name of their file: %s',
    async (name) => {
      const path = join(mkdtempSync(join(tmpdir(), 'quorvantile-material-')), name);
      writeFileSync(path, ' 正文 ');
      expect(await readMaterial(path, 'TXT')).toEqual({
        kind: 'file',
        title: '讲义.txt',
        text: '正文',
        chars: 2,
      });
    },
  );

  it('travel on with the questions on their subject, until they are taken away', async () => {
    await askNode('一', { materials: [{ kind: 'pasted', title: '', text: '光合作用' }] });
    await askNode('二', { materials: [{ kind: 'file', title: '书', text: '第一章' }] });
    expect(asked()[1].materials.map(({ title }: { title: string }) => title)).toEqual(['书', '粘贴的文本']);
    expect(listReviewMessages({ node_id: node.id }).map(({ materials }) => materials?.[0]?.title)).toEqual([
      '粘贴的文本',
      undefined,
      '书',
      undefined,
    ]);
    for (const { id } of listMaterials({ node_id: node.id }, ROUND)) deleteMaterial(id);
    await askNode('三');
    expect(asked()[2]).not.toHaveProperty('materials');
  });
});

it('answers on a node from the learner’s own notes and recalls, when no course stands behind it', async () => {
  const aspect = { recalled: [], missed: ['膜'], wrong: [] };
  const attempt = { node_id: node.id, mindmap_id: node.mindmap_id, rating: 2 as const, content: aspect };
  insertRecallAttempt({ ...attempt, answer: '长'.repeat(801), children: { ...aspect, missed: ['水'] } });
  expect(await askNode(' 为什么？ ')).toBe('因为有水。');
  expect(asked()[0]).toMatchObject({
    subject_kind: 'node',
    node: { notes: '在膜上', recalls: [{ rating: 2, missed: ['膜', '水'], answer: `${'长'.repeat(800)}…` }] },
    lesson: { origin: 'learner_notes', source_text: '光反应\n\n在膜上' },
    lesson_chat: [],
    question: '为什么？',
  });
});

it('answers on a card from its lesson and from what was said in class', async () => {
  const { courseId, segments } = courseWithTexts(['光反应在类囊体膜上进行。']);
  const lesson = addLesson(courseId, [{ segment_id: segments[0]! }]);
  const place = {
    current_lesson_id: lesson.id,
    current_segment_id: segments[0]!,
    mindmap_id: null,
    agent_id: null,
  };
  const session = insertSession({ course_id: courseId, ...place });
  appendMessages(session.id, [
    { role: 'assistant', content: '膜上有色素。' },
    { role: 'buddy', content: '没问出口' },
    { role: 'buddy', content: '问出口了', asked: true },
  ]);
  const { id } = card({ course_id: courseId, lesson_id: lesson.id });
  await ask({ card_id: id, node_id: node.id, round_id: ROUND, question: '膜？', chosen: '错' });
  expect(asked()[0]).toMatchObject({
    subject_kind: 'card',
    card: { front: '氧气来自水', explanation: '同位素', options: [], chosen: '错' },
    lesson: { origin: 'textbook', source_text: expect.stringContaining('类囊体膜') },
    lesson_chat: [{ content: '膜上有色素。' }, { content: '问出口了' }],
  });
});

it('goes on with a talk in its own order, and with whoever began it', async () => {
  const agent = createAgent({ name: '小周', persona: '你是小周。', voice: '' });
  const history = [{ role: 'user', content: '从前' }];
  await askNode('一', { history, agent_id: agent.id });
  await askNode('二', { history });
  await askNode('三');
  expect(
    asked().map(({ conversation }) => conversation.map((said: { content: string }) => said.content)),
  ).toEqual([['从前'], ['一', '因为有水。'], ['一', '因为有水。', '二', '因为有水。']]);
  for (const { body } of engine.model.requests) expect(body.messages[0]!.content).toMatch(/^你是小周。/);
});

it('keeps nothing of a question that was not answered', async () => {
  const { id } = card();
  const askCard = () => ask({ card_id: id, round_id: ROUND, question: '问' });
  engine.model.answer = () => ({ answer: ' ' });
  await expect(askCard()).rejects.toThrow('答疑返回了空回答，请重试');
  engine.model.answer = () => {
    removeCards([id]);
    return '就是水。';
  };
  await expect(askCard()).rejects.toThrow('这张闪卡已经不在了，翻到下一张再问');
  await expect(askNode(' ')).rejects.toThrow('提问不能为空');
  await expect(ask({ round_id: ROUND, question: '问' })).rejects.toThrow('没有可以提问的复习对象');
  expect(listReviewMessages({})).toEqual([]);
  expect(await askNode('问')).toBe('就是水。');
});
