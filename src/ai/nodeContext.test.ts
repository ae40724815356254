import { afterAll, beforeAll, expect, test } from 'vitest';
import { updateNode } from '../db/maps/mindmaps.ts';
import { deck, type Engine, startEngine } from './engine.fixture.ts';
import { buildNodeContext, nodePathTitles } from './nodeContext.ts';

let engine: Engine;
beforeAll(async () => {
  engine = await startEngine();
});
afterAll(() => engine.close());

const lecture = (title: string) => deck({ title, steps: [{ say: `讲${title}` }] });

test('tells the place of a node, and the questions and the card that it rests on', () => {
  const root = engine.node({ title: '光合作用', description: lecture('根') });
  const card = engine.node({
    parent_id: root.id,
    title: '暗反应',
    content: ' 固定碳 ',
    description: lecture('卡'),
  });
  const question = engine.node({ parent_id: card.id, title: '夜里会停吗？', from_question: true });
  const node = engine.node({
    parent_id: question.id,
    title: '为什么？',
    from_question: true,
    description: lecture('答'),
  });
  engine.node({ parent_id: question.id, title: '乙', sort_order: 2 });
  engine.node({ parent_id: question.id, title: '甲', sort_order: 1 });
  engine.node({ parent_id: node.id, title: '下一问' });

  const page = (title: string) =>
    `第 1 页：${title}\n这一页分 1 步讲（花括号里是念这句时亮起来的那些正文词句）：\n1. 讲${title}`;
  const place = `导图主题：光合作用\n节点路径：光合作用 > 暗反应 > 夜里会停吗？\n本节点完整的分页讲稿：\n${page('答')}`;
  const around = '兄弟节点：甲、乙\n现有子节点：下一问';
  expect(buildNodeContext(node.mindmap_id, node.id, false)).toBe(`${place}\n${around}`);
  expect(buildNodeContext(node.mindmap_id, node.id, true)).toBe(
    `${place}\n父节点：夜里会停吗？\n父节点的上一级：暗反应\n画布上显示的一行摘要：固定碳\n\n完整的分页讲稿：\n${page('卡')}\n${around}`,
  );
  expect(buildNodeContext(null, root.id, true)).toBe(
    `本节点完整的分页讲稿：\n${page('根')}\n现有子节点：暗反应`,
  );
  expect(buildNodeContext(node.mindmap_id, 9999, true)).toBe('导图主题：光合作用');
});

test('a loop of parents ends the walk at the first node met again', () => {
  const first = engine.node({ title: '一', from_question: true });
  const second = engine.node({ title: '二', parent_id: first.id, from_question: true });
  updateNode({ id: first.id, parent_id: second.id });
  expect(buildNodeContext(null, second.id, true)).toMatch(/^节点路径：一\n父节点：一\n/);
  expect(nodePathTitles(second.id)).toEqual(['一', '二']);
});

test('a path names the node and its 31 nearest ancestors', () => {
  let parent_id: number | null = null;
  for (let level = 1; level <= 40; level++) parent_id = engine.node({ title: `${level}`, parent_id }).id;
  expect(nodePathTitles(parent_id!)).toEqual(Array.from({ length: 32 }, (_, index) => `${index + 9}`));
});
