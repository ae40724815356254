/** A map of any size with cards as people have them: a title of ten characters, a summary of sixty, a deck. */
import { testNode } from '../../src/page/canvas/node.fixture.ts';
import { serializeDeck } from '../../src/shared/deck.ts';
import type { MindmapEdge, MindmapNode } from '../../src/shared/records/mindmap.ts';

const WORDS =
  '学习 记忆 曲线 间隔 重复 提取 练习 概念 结构 理解 迁移 注意 工作记忆 长期 编码 线索 反馈 元认知 专注 目标 计划 复习 测试 效应 生成 解释 类比 图式 负荷 动机'.split(
    ' ',
  );

/** The same numbers at every run. */
function createDice(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state * 1664525 + 1013904223) % 2 ** 32;
    return state / 2 ** 32;
  };
}

function sentence(dice: () => number, length: number): string {
  let text = '';
  while (text.length < length) {
    text += WORDS[Math.floor(dice() * WORDS.length)];
    if (dice() < 0.15) text += '，';
  }
  return `${text.slice(0, length)}。`;
}

function deck(dice: () => number, slideCount: number): string {
  const slides = Array.from({ length: slideCount }, (_, i) => ({
    title: `第 ${i + 1} 页 ${sentence(dice, 8)}`,
    body: Array.from({ length: 6 }, () => `- **${sentence(dice, 6)}** ${sentence(dice, 70)}`).join('\n'),
    narration: '',
    steps: [{ say: sentence(dice, 300), light: [] }],
  }));
  return serializeDeck(slides);
}

export function generateMap(
  count: number,
  slidesOfACard = 5,
): { nodes: MindmapNode[]; edges: MindmapEdge[] } {
  const dice = createDice(count);
  const nodes: MindmapNode[] = [];
  const edges: MindmapEdge[] = [];
  const childCounts = new Map<number, number>();
  for (let id = 1; id <= count; id++) {
    // Each node has up to seven children: a tree as broad as it is deep.
    const parentId = id === 1 ? null : Math.max(1, Math.ceil((id - 1) / (3 + Math.floor(dice() * 5))));
    const parent = parentId === null ? null : nodes[parentId - 1]!;
    const order = childCounts.get(parentId ?? 0) ?? 0;
    childCounts.set(parentId ?? 0, order + 1);
    nodes.push(
      testNode({
        id,
        parent_id: parentId,
        node_type: parent ? 'branch' : 'root',
        title: sentence(dice, 6 + Math.floor(dice() * 8)).slice(0, -1),
        content: parent ? sentence(dice, 40 + Math.floor(dice() * 40)) : '',
        description: deck(dice, slidesOfACard),
        source_doc: id % 17 === 0 ? 'notes.pdf' : '',
        recall_score: id % 9 === 0 ? Math.floor(dice() * 11) : null,
        level: parent ? parent.level + 1 : 0,
        sort_order: order,
      }),
    );
    if (parent) {
      edges.push({
        id: id - 1,
        mindmap_id: 1,
        source_node_id: parent.id,
        target_node_id: id,
        edge_type: 'parent_child',
        style: '{}',
        created_at: '',
      });
    }
  }
  return { nodes, edges };
}
