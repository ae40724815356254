import { limits } from '../ai/prompts/limits.ts';
import { getNode, listOutline } from '../db/maps/mindmaps.ts';
import { deckForPrompt } from '../shared/deckText.ts';
import type { MindmapNode } from '../shared/records/mindmap.ts';
import { nodeMaterial } from './nodeMaterial.ts';
import { findNodes } from './nodeRefs.ts';

/** The cards that a model was given to read, by id, as they were then. */
export type NodeDetails = ReadonlyMap<number, MindmapNode>;

/**
 * Adds the cards that a model asks for, by id or title, to those that it has: as many as one request may bring. Gives the
 * same details when none is new.
 */
export function loadNodeDetails(
  mindmapId: number | null,
  references: readonly (number | string)[],
  known: NodeDetails = new Map(),
): NodeDetails {
  const asked = mindmapId === null ? [] : findNodes(references, listOutline(mindmapId));
  const added = [...new Set(asked)].filter((id) => !known.has(id)).slice(0, limits.LOAD_NODE_DETAIL_LIMIT);
  if (added.length === 0) return known;
  return new Map([...known, ...added.map((id) => [id, getNode(id)!] as const)]);
}

/** Empty without cards. */
export function renderNodeDetails(details: NodeDetails): string {
  return Array.from(details.values(), renderNodeDetail).join('\n\n');
}

/** With the deck as it is, diagrams, tables and narration included: whoever adds a page hands the others back. */
function renderNodeDetail(node: MindmapNode): string {
  const { path } = nodeMaterial(node);
  const deck = deckForPrompt(node.description);
  return `【#${node.id} ${node.title}】
位置：${path.join(' > ') || '（这张卡挂在根上）'}
画布摘要：${node.content.trim() || '（画布上没有摘要）'}
卡片正文与讲稿：
${deck || '（这张卡还没有正文与讲稿）'}`;
}
