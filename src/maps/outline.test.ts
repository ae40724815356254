import { expect, test } from 'vitest';
import { addChild } from '../db/maps/edits.ts';
import { createMindmap, createNode, listNodes, updateNode } from '../db/maps/mindmaps.ts';
import { useTemporaryDatabase } from '../db/temporaryDatabase.fixture.ts';
import { serializeDeck } from '../shared/deck.ts';
import { applyNodeChangesWithUndo } from './nodeChanges.ts';
import { loadNodeDetails, renderNodeDetails } from './nodeDetails.ts';
import { readNodeProposals } from './nodeProposals.ts';
import {
  annotateHiddenChildren,
  type DisclosedNode,
  renderDisclosedMap,
  renderMapChanges,
  renderMindmapOutline,
  renderMindmapOverview,
  renderSnapshotOverview,
} from './outline.ts';

useTemporaryDatabase();

const node = (id: number, parent_id: number | null, title: string) => ({ id, parent_id, title });

test('an outline shows every card once, those in a loop of parents too', () => {
  const outline = renderMindmapOutline([
    node(1, null, '图'),
    node(2, 1, ' 甲 '),
    node(5, 6, '环一'),
    node(3, 2, '甲一'),
    node(6, 5, '环二'),
    node(4, 1, '乙'),
    node(7, 99, '无主'),
  ]);
  expect(outline.split('\n')).toEqual([
    '- #1 图',
    '  - #2 甲',
    '    - #3 甲一',
    '  - #4 乙',
    '- #7 无主',
    '- #5 环一',
    '- #6 环二',
  ]);
  expect(renderSnapshotOverview(outline)).toContain('共 7 个节点');
  expect(renderMindmapOverview([])).toMatch(/共 0 个节点。.*\n（这张导图上还没有节点）$/);
});

test('changes read as lines to be applied to the outline', () => {
  const mindmapId = createMindmap({ title: '图' }).id;
  const root = createNode({ mindmap_id: mindmapId, title: '图' }).id;
  const [a, b] = ['A', 'B'].map((title) => addChild(root, { title }).nodes[0]!.id);
  const { changes } = applyNodeChangesWithUndo(
    mindmapId,
    readNodeProposals([
      { type: 'create', title: '新', parent_id: a },
      { type: 'update', node_id: a, title: '甲' },
      { type: 'update', node_id: b, content: '摘要' },
      { type: 'move', node_id: b, parent_id: a },
    ]),
    new Map(listNodes(mindmapId).map((node) => [node.id, node])),
  );
  expect(renderMapChanges(changes).split('\n').slice(1)).toEqual([
    `+ #${b! + 1}「新」新增，挂在 #${a} 下面`,
    `~ #${a} 标题从「A」改成「甲」，正文也换了`,
    `~ #${b}「B」这一行的正文更新过`,
    `> #${b}「B」从 #${root} 挪到 #${a} 下面`,
  ]);
  expect(renderMapChanges([])).toBe('');
});

test('a part of a map tells what it leaves out', () => {
  const nodes = [node(1, null, '图'), ...['甲', '乙', '丙', '丁'].map((title, i) => node(i + 2, 1, title))];
  const relevant: DisclosedNode[] = [{ ...nodes[0]!, matched: true }];
  annotateHiddenChildren(relevant, nodes);
  expect(renderDisclosedMap({ relevant, topCatalog: [{ id: 9, title: '别的' }] })).toBe(
    '- #1 图 ★（下含 4 个未披露子节点：甲 / 乙 / 丙 等）\n\n其余顶层节点（未展开）：#9 别的',
  );
});

test('the details of a card hold all that its deck has, each card once and five at a time', () => {
  const mindmapId = createMindmap({ title: '图' }).id;
  const root = createNode({ mindmap_id: mindmapId, title: '图' }).id;
  const cards = Array.from({ length: 7 }, (_, i) => addChild(root, { title: `卡${i}` }).nodes[0]!.id);
  const slide = {
    title: '流程',
    body: '```mermaid\nflowchart LR\n  A --> B\n```\n\n| 甲 | 乙 |\n|---|---|\n| 1 | 2 |',
    steps: [
      { say: '先看箭头。', light: ['1'] },
      { say: '试一试。', simulation: '<p>模拟</p>' },
    ],
  };
  updateNode({ id: cards[0]!, title: '12', content: ' ', description: serializeDeck([slide]) });

  const first = loadNodeDetails(mindmapId, ['12 ', 12_000, 'KA', cards[0]!]);
  expect([...first.keys()]).toEqual([cards[0]]);
  const detail = renderNodeDetails(first);
  expect(detail).toMatch(
    new RegExp(`^【#${cards[0]} 12】\n位置：图\n画布摘要：（画布上没有摘要）\n卡片正文与讲稿：\n`),
  );
  for (const part of ['A --> B', '| 1 | 2 |', '1. 先看箭头。 {1}', '交互模拟'])
    expect(detail).toContain(part);

  const second = loadNodeDetails(mindmapId, [root, cards[0]!, ...cards.slice(1)], first);
  expect([...second.keys()]).toEqual([cards[0], root, ...cards.slice(1, 5)]);
  expect(loadNodeDetails(mindmapId, [root], second)).toBe(second);
});
