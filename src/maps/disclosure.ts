/** The part of a map that a model needs for some of its nodes: a large map would bury them. */
import type { OutlineNode } from '../shared/records/mindmap.ts';
import { walkUp } from '../shared/tree.ts';
import { annotateHiddenChildren, type Disclosure } from './outline.ts';

const MOST_NODES = 80;
const MOST_TOP_NODES = 30;

/** With each node all that is above it, its children and its grandchildren. */
export function buildDisclosure(
  nodes: readonly OutlineNode[],
  wanted: ReadonlySet<number>,
): Disclosure & { total: number; hidden: number } {
  const byId = new Map(nodes.map((node) => [node.id, node]));
  const above = nodes
    .filter(({ id }) => wanted.has(id))
    .flatMap(({ id }) => walkUp(id, (each) => byId.get(each)).map((node) => node.id));
  const children = idsBelow(nodes, wanted);
  const relevant = new Set([...above, ...children, ...idsBelow(nodes, children)]);

  // The order of the map must not cut off the very nodes that are talked about.
  const shownIds = new Set([...above, ...nodes.flatMap(({ id }) => (relevant.has(id) ? id : []))]);
  const shown = new Set([...shownIds].slice(0, MOST_NODES));
  const disclosed = nodes
    .filter(({ id }) => shown.has(id))
    .map((node) => ({ ...node, matched: wanted.has(node.id) }));
  annotateHiddenChildren(disclosed, nodes);

  const rootId = nodes.find((node) => node.parent_id === null)?.id;
  const topCatalog = nodes
    .filter(({ id, parent_id }) => !relevant.has(id) && (parent_id === null || parent_id === rootId))
    .slice(0, MOST_TOP_NODES);
  return {
    relevant: disclosed,
    topCatalog,
    total: nodes.length,
    hidden: nodes.length - disclosed.length,
  };
}

function idsBelow(nodes: readonly OutlineNode[], parents: ReadonlySet<number>): Set<number> {
  return new Set(nodes.flatMap(({ id, parent_id }) => (parents.has(parent_id ?? 0) ? id : [])));
}
