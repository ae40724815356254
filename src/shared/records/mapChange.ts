import type { MindmapEdge, MindmapNode } from './mindmap.ts';

/** A node as the database holds it: with the mark of a question, which a plain record leaves out. */
export interface StoredNode extends MindmapNode {
  /** 1 = the node asks something, and AI answers go to it. */
  from_question: number;
}

/** A record before and after one step: whole where the step has made or deleted it, else the fields that were written. */
export type RowChange<Row> = { id: number } & (
  | { before: null; after: Row }
  | { before: Row; after: null }
  | { before: Partial<Row>; after: Partial<Row> }
);

/**
 * What one step has changed in a map. Pages bring their copy of the map up to date with it, and undo hands it back to
 * the host. Where a node's `level` changes, everything below it moves by the same number of levels without being listed.
 */
export interface MapChange {
  mindmap_id: number;
  /** The map's version since this step. A step that has changed nothing leaves it as it was. */
  version: number;
  nodes: RowChange<StoredNode>[];
  edges: RowChange<MindmapEdge>[];
  /** What has come onto the map with this step. */
  words?: FiledWords;
}

/** What was said to a model and filed into a map: in a casual chat the messages from one place to another, else whole talks. */
export type FiledWords = ({ chat: number; from: number; to: number } | { threads: number[] }) & {
  /** Taking the step back opens them again. */
  isFiled: boolean;
};

export function isUnchanged({ nodes, edges }: MapChange): boolean {
  return nodes.length + edges.length === 0;
}

/** The same step the other way round. */
export function reversed(change: MapChange): MapChange {
  const swap = <Row>({ id, before, after }: RowChange<Row>) =>
    ({ id, before: after, after: before }) as RowChange<Row>;
  const words = change.words && { ...change.words, isFiled: !change.words.isFiled };
  const [nodes, edges] = [change.nodes.toReversed().map(swap), change.edges.toReversed().map(swap)];
  return { ...change, nodes, edges, ...(words && { words }) };
}
