/** Tells a model where a node stands in its map. */
import { type ChainNode, nodeChain } from '../db/maps/ancestry.ts';
import { getMindmap, getNode, listChildSummaries } from '../db/maps/mindmaps.ts';
import { deckForPrompt } from '../shared/deckText.ts';

/** The titles from the root down to the node itself; of a very deep node, only the nearest ones. */
export function nodePathTitles(nodeId: number, limit = 32): string[] {
  return nodeChain(nodeId, limit)
    .map((node) => node.title)
    .reverse();
}

export function buildNodeContext(mindmapId: number | null, nodeId: number, withAncestors: boolean): string {
  const parts: string[] = [];
  const mapTitle = mindmapId !== null && getMindmap(mindmapId)?.title;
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
  const { content, description } = getNode(nodeId)!;
  return { summary: content.trim(), deck: deckForPrompt(description) };
}

function childTitles(parentId: number, except?: number): string {
  const others = listChildSummaries(parentId).filter(({ id }) => id !== except);
  return others.map(({ title }) => title).join('、');
}
