/** Tells a model where a node stands in its map. */
import { getDatabase } from '../db/index.ts';
import { deckForPrompt } from '../shared/deckText.ts';
import { walkUp } from '../shared/tree.ts';

/** A node without its deck, which is read only where a prompt quotes it. */
interface ChainNode {
  id: number;
  parent_id: number | null;
  title: string;
  from_question: number;
}

/** The node, its parent, and so on up to the root. */
function nodeChain(nodeId: number, limit?: number): ChainNode[] {
  const read = getDatabase().prepare('SELECT id, parent_id, title, from_question FROM nodes WHERE id = ?');
  return walkUp(nodeId, (id) => read.get(id) as ChainNode | undefined, limit);
}

/** The titles from the root down to the node itself; of a very deep node, only the nearest ones. */
export function nodePathTitles(nodeId: number, limit = 32): string[] {
  return nodeChain(nodeId, limit)
    .map((node) => node.title)
    .reverse();
}

export function buildNodeContext(mindmapId: number | null, nodeId: number, withAncestors: boolean): string {
  const parts: string[] = [];
  const mapTitle =
    mindmapId !== null &&
    getDatabase().prepare('SELECT title FROM mindmaps WHERE id = ?').pluck().get(mindmapId);
  if (mapTitle) parts.push(`导图主题：${mapTitle}`);

  const [node, ...ancestors] = nodeChain(nodeId);
  if (!node) return parts.join('\n');
  if (ancestors.length > 0) {
    const titles = ancestors.map((ancestor) => ancestor.title).reverse();
    parts.push(`节点路径：${titles.join(' > ')}`);
  }
  const { deck } = readMaterial(nodeId);
  if (deck) parts.push(`本节点完整的分页讲稿：\n${deck}`);
  if (withAncestors) parts.push(...questionChain(ancestors).map(ancestorPart));

  if (node.parent_id !== null) {
    const siblings = childTitles(node.parent_id, nodeId);
    if (siblings) parts.push(`兄弟节点：${siblings}`);
  }
  const children = childTitles(nodeId);
  if (children) parts.push(`现有子节点：${children}`);
  return parts.join('\n');
}

/** What an answer rests on: the questions asked before it, up to the card that the first of them was about. */
function questionChain(ancestors: ChainNode[]): ChainNode[] {
  const card = ancestors.findIndex((ancestor) => !ancestor.from_question);
  return card < 0 ? ancestors : ancestors.slice(0, card + 1);
}

function ancestorPart(ancestor: ChainNode, index: number): string {
  const { summary, deck } = readMaterial(ancestor.id);
  const material = [
    summary && `画布上显示的一行摘要：${summary}`,
    deck && `完整的分页讲稿：\n${deck}`,
  ].filter(Boolean);
  const head = `${levelLabel(index)}：${ancestor.title}`;
  return material.length > 0 ? `${head}\n${material.join('\n\n')}` : head;
}

function levelLabel(index: number): string {
  return ['父节点', '父节点的上一级'][index] ?? `父节点往上第 ${index} 级`;
}

function readMaterial(nodeId: number): { summary: string; deck: string } {
  const row = getDatabase().prepare('SELECT content, description FROM nodes WHERE id = ?').get(nodeId) as {
    content: string | null;
    description: string | null;
  };
  return { summary: row.content?.trim() ?? '', deck: deckForPrompt(row.description) };
}

function childTitles(parentId: number, except = 0): string {
  const titles = getDatabase()
    .prepare('SELECT title FROM nodes WHERE parent_id = ? AND id <> ? ORDER BY sort_order, id')
    .pluck()
    .all(parentId, except);
  return titles.join('、');
}
