/**
 * The tree layout: children to the right of their parent, siblings downward, a parent centred on its children's block.
 * It places every card that is shown and measures no other.
 */
import type { LightNode } from '../../shared/records/mindmap.ts';
import { childrenInOrder, findRootNode, type NodeMap } from '../../shared/tree.ts';

type MeasureCard = (node: LightNode) => { readonly width: number; readonly height: number };

/** Between a parent's right edge and its children. */
const LEVEL_GAP = 80;
/** Between the blocks of two sibling subtrees. */
const SIBLING_GAP = 40;

/** The placed nodes, parents before their children, with the top-left corner of each card. */
export interface TreeLayout {
  readonly nodes: readonly LightNode[];
  readonly xs: Float64Array;
  readonly ys: Float64Array;
}

/**
 * Places the shown nodes from the root down, the root's block at (0, 0). Nodes under a collapsed or hidden one and nodes
 * that hang on no root are left out. Works on lists of numbers: a map of twenty thousand cards is laid out at a click.
 */
export function layoutMindmapTree(
  nodes: NodeMap,
  measure: MeasureCard,
  hidden: ReadonlySet<string> | null = null,
): TreeLayout {
  const placed: LightNode[] = [];
  const xs = new Float64Array(nodes.size);
  const ys = new Float64Array(nodes.size);
  const heights = new Float64Array(nodes.size);
  /** How far down a node's children reach, and how far its whole subtree does. */
  const spans = new Float64Array(nodes.size);
  const blocks = new Float64Array(nodes.size);
  /** The children of one node follow one another; where they begin, and where the next node's do. */
  const firstChild = new Uint32Array(nodes.size + 1);

  const place = (node: LightNode, x: number) => {
    if (hidden?.has(String(node.id))) return;
    xs[placed.length] = x;
    placed.push(node);
  };
  const root = findRootNode(nodes);
  if (root) place(root, 0);

  // The list grows while it is read.
  for (let i = 0; i < placed.length; i++) {
    const node = placed[i]!;
    const { width, height } = measure(node);
    heights[i] = height;
    firstChild[i] = placed.length;
    if (node.collapsed) continue;
    for (const child of childrenInOrder(nodes, node.id))
      if (child !== root) place(child, xs[i]! + width + LEVEL_GAP);
  }
  firstChild[placed.length] = placed.length;

  for (let i = placed.length - 1; i >= 0; i--) {
    const end = firstChild[i + 1]!;
    let span = SIBLING_GAP * Math.max(0, end - firstChild[i]! - 1);
    for (let child = firstChild[i]!; child < end; child++) span += blocks[child]!;
    spans[i] = span;
    blocks[i] = Math.max(span, heights[i]!);
  }

  // Until a node's turn comes, `ys` holds the top of its whole block.
  for (let i = 0; i < placed.length; i++) {
    let top = ys[i]!;
    for (let child = firstChild[i]!; child < firstChild[i + 1]!; child++) {
      ys[child] = top;
      top += blocks[child]! + SIBLING_GAP;
    }
    ys[i] = ys[i]! + Math.max(0, (spans[i]! - heights[i]!) / 2);
  }
  return { nodes: placed, xs, ys };
}
