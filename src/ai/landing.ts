/** Where the results of editor tasks go: onto their maps, in one step, whether or not any page shows them. */
import { editNode, insertBelow } from '../db/maps/edits.ts';
import { findRootId, getNode } from '../db/maps/mindmaps.ts';
import { createMapOfTree } from '../db/maps/newMaps.ts';
import { readSetting } from '../db/settings.ts';
import { parseDeck, serializeDeck } from '../shared/deck.ts';
import { log } from '../shared/log.ts';
import { asText, isRecord, trimmedText } from '../shared/looseValues.ts';
import type { NodeTexts } from '../shared/records/learning.ts';
import type { MapChange } from '../shared/records/mapChange.ts';
import type { Mindmap, MindmapNode, TreeItem } from '../shared/records/mindmap.ts';
import type { Task, TaskRequest } from '../shared/records/task.ts';
import type { EditorResult } from './taskResults.ts';

/** What a result has changed on its map, or the map that was made of it. Neither when it has brought nothing new. */
export interface Landing {
  change?: MapChange;
  mindmap?: Mindmap;
}

/** `read` is the task's node as the model has seen it. */
export function landResult(
  { task_type, input_params, mindmap_id, node_id }: Task,
  result: EditorResult,
  read: MindmapNode | null,
): Landing {
  switch (task_type) {
    case 'generate':
      return { mindmap: makeMap(JSON.parse(input_params), treeItems(result.nodes)) };
    case 'expand':
      return expand(node_id, treeItems(result.nodes));
    case 'source_map':
      return hangBelow(mindmap_id && findRootId(mindmap_id), treeItems(result.nodes));
    case 'correct':
      return writeTexts(read, result, ['title', 'content', 'description']);
    default:
      return writeTexts(read, result, ['title', 'description']);
  }
}

/** Whoever has asked for more cards is told when there are none. */
function expand(nodeId: number | null, items: TreeItem[]): Landing {
  if (items.length === 0) throw new Error('AI 这次没有给出新的卡片，请再试一次');
  return hangBelow(nodeId, items);
}

function hangBelow(parentId: number | null, items: TreeItem[]): Landing {
  if (items.length === 0) return {};
  return { change: insertBelow(requireNode(parentId).id, items) };
}

/** Writes the texts that the result has and the card doesn't yet. */
function writeTexts(read: MindmapNode | null, result: EditorResult, fields: (keyof NodeTexts)[]): Landing {
  const node = requireNode(read?.id ?? null);
  const texts = fields
    .map((field) => [field, beside(field, node, read!, trimmedText(result[field]))] as const)
    .filter(([field, text]) => text !== '' && text !== node[field]);
  return texts.length > 0 ? { change: editNode({ id: node.id, ...Object.fromEntries(texts) }) } : {};
}

/** What somebody has written while the model thought stays, and new pages follow it. */
function beside(field: keyof NodeTexts, node: MindmapNode, read: MindmapNode, text: string): string {
  if (node[field] === read[field]) return text;
  return field === 'description' ? serializeDeck([...parseDeck(node.description), ...parseDeck(text)]) : '';
}

/** The model may have thought for minutes, while people went on with the map. */
function requireNode(id: number | null): MindmapNode {
  const node = id === null ? null : getNode(id);
  if (!node) throw new Error('这个节点在生成期间被删除了，结果没有地方放');
  return node;
}

function makeMap({ prompt, mindmap_id }: Partial<TaskRequest>, items: TreeItem[]): Mindmap {
  const sources = mindmap_id ? readSources(mindmap_id) : {};
  return createMapOfTree({ title: prompt || 'AI Generated Mindmap', ...sources }, items);
}

function readSources(mindmapId: number): { source_doc?: string; source_chunk?: string } {
  try {
    const sources = readSetting(`rag_sources_${mindmapId}`) ?? [];
    const blocks = sources.map(
      ({ doc_filename, chunk_content }, index) =>
        `### 来源 ${index + 1}（${doc_filename}）\n\n${chunk_content}`,
    );
    const source_chunk = blocks.length === 1 ? sources[0]?.chunk_content : blocks.join('\n\n---\n\n');
    return { source_doc: sources[0]?.doc_filepath, source_chunk };
  } catch (error) {
    log.error('Failed to load stored sources:', error);
    return {};
  }
}

/** Models leave out fields; one card without a title must not cost the others. */
function treeItems(nodes: unknown): TreeItem[] {
  if (!Array.isArray(nodes)) return [];
  const items = nodes.filter(isRecord).map(({ title, name, content, description, children }) => ({
    title: asText(title) || asText(name),
    content: asText(content),
    description: asText(description),
    children: treeItems(children),
  }));
  return items.filter((item) => item.title || item.content || item.description || item.children.length > 0);
}
