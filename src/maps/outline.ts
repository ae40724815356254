/**
 * A map as a model reads it: an outline of titles and ids. A class and a talk show the model the map as it was when they
 * began, and after it the changes made since, so that the start of their requests stays the same.
 */
import { MARKERS } from '../ai/prompts/learning/markers.ts';
import { limits } from '../ai/prompts/limits.ts';
import type { NodeChange } from '../shared/records/learning.ts';
import type { OutlineNode } from '../shared/records/mindmap.ts';

const OUTLINE_NOTE =
  '这张导图上的全部节点，一行一个：缩进表示父子层级，# 后是节点 id，除标题与 id 外不含其它内容';
const LOAD_HINT = `要看某几张卡片的正文与讲稿，用 load_nodes 填它们的 id 或标题，一次最多 ${limits.LOAD_NODE_DETAIL_LIMIT} 个`;

/** A node of a part of a map. */
export interface DisclosedNode extends OutlineNode {
  /** The part was chosen for its sake. */
  matched?: boolean;
  /** Tells of the children that the part leaves out. */
  hiddenKids?: string;
}

export interface Disclosure {
  relevant: readonly DisclosedNode[];
  /** Other top-level nodes, without what lies below them. */
  topCatalog: readonly Pick<OutlineNode, 'id' | 'title'>[];
}

export function renderMindmapOutline(nodes: readonly OutlineNode[]): string {
  return nodes.length > 0 ? outlineLines(nodes).join('\n') : '（这张导图上还没有节点）';
}

export function renderMindmapOverview(nodes: readonly OutlineNode[]): string {
  return `${MARKERS.mapOverview}（${OUTLINE_NOTE}；共 ${nodes.length} 个节点。${LOAD_HINT}）\n${renderMindmapOutline(nodes)}`;
}

export function renderSnapshotOverview(snapshot: string): string {
  return `${MARKERS.mapOverview}（这一段课开讲时的整张图快照，${OUTLINE_NOTE}；共 ${countOutlineNodes(snapshot)} 个节点。开讲以后对导图的每次改动，都写在作出改动的那条老师消息末尾，标着${MARKERS.mapChanges}：快照加上这些改动，就是此刻的图。${LOAD_HINT}）\n${snapshot}`;
}

export function countOutlineNodes(outline: string): number {
  return outline.match(/^\s*- #/gm)?.length ?? 0;
}

/** Empty without changes. */
export function renderMapChanges(changes: readonly NodeChange[]): string {
  if (changes.length === 0) return '';
  const note = '这一句讲完，图上改成这样：+ 新增一行、~ 那一行的标题或正文变了、> 那一行换了父节点';
  return [`${MARKERS.mapChanges}（${note}）`, ...changes.map(changeLine)].join('\n');
}

function changeLine({ nodeId, title, type, undo }: NodeChange): string {
  const place = (id: number | null | undefined) => `#${id ?? '（顶层）'}`;
  switch (type) {
    case 'create':
      return `+ #${nodeId}「${title}」新增，挂在 ${place(undo.createdNode.parent_id)} 下面`;
    case 'update':
      return undo.before?.title && undo.before.title !== title
        ? `~ #${nodeId} 标题从「${undo.before.title}」改成「${title}」，正文也换了`
        : `~ #${nodeId}「${title}」这一行的正文更新过`;
    case 'move':
      return `> #${nodeId}「${title}」从 ${place(undo.oldParentId)} 挪到 ${place(undo.newEdge?.source_node_id)} 下面`;
  }
}

/** Tells at each node of a part how many of its children the part leaves out, and names the first of them. */
export function annotateHiddenChildren(
  disclosed: readonly DisclosedNode[],
  nodes: readonly OutlineNode[],
): void {
  const shown = new Set(disclosed.map((node) => node.id));
  const hidden = byParent(
    nodes.filter((node) => !shown.has(node.id)),
    (node) => node.parent_id,
  );
  for (const node of disclosed) {
    const children = hidden.get(node.id);
    if (!children) continue;
    const titles = children.slice(0, 3).flatMap(({ title }) => title || []);
    const sample = titles.length > 0 ? `：${titles.join(' / ')}${children.length > 3 ? ' 等' : ''}` : '';
    node.hiddenKids = `下含 ${children.length} 个未披露子节点${sample}`;
  }
}

export function renderDisclosedMap(disclosure: Disclosure | null): string {
  if (!disclosure) return '（暂无思维导图）';
  const lines = outlineLines(
    disclosure.relevant,
    ({ matched, hiddenKids }) => `${matched ? ' ★' : ''}${hiddenKids ? `（${hiddenKids}）` : ''}`,
  );
  if (disclosure.topCatalog.length > 0) {
    const others = disclosure.topCatalog.map(({ id, title }) => `#${id} ${title}`);
    lines.push('', `其余顶层节点（未展开）：${others.join(' ｜ ')}`);
  }
  return lines.join('\n');
}

/** Each node below its parent, in the order of the list. Those that are each other's parents come last, side by side. */
function outlineLines<Node extends OutlineNode>(
  nodes: readonly Node[],
  remark: (node: Node) => string = () => '',
): string[] {
  const ids = new Set<number | null>(nodes.map((node) => node.id));
  const children = byParent(nodes, ({ id, parent_id }) =>
    ids.has(parent_id) && parent_id !== id ? parent_id : null,
  );
  const lines: string[] = [];
  const missed = new Set(nodes);
  const add = (node: Node, depth: number) => {
    missed.delete(node);
    lines.push(`${'  '.repeat(depth)}- #${node.id} ${node.title.trim()}${remark(node)}`);
    for (const child of children.get(node.id) ?? []) add(child, depth + 1);
  };
  for (const top of children.get(null) ?? []) add(top, 0);
  for (const node of missed) lines.push(`- #${node.id} ${node.title.trim()}${remark(node)}`);
  return lines;
}

function byParent<Node>(
  nodes: readonly Node[],
  parentOf: (node: Node) => number | null,
): Map<number | null, Node[]> {
  const children = new Map<number | null, Node[]>();
  for (const node of nodes) {
    const siblings = children.get(parentOf(node));
    if (siblings) siblings.push(node);
    else children.set(parentOf(node), [node]);
  }
  return children;
}
