/**
 * Puts the changes that a model proposes onto a map: all of them in one step, each judged by the map as the ones before it
 * have left it. What cannot be applied is passed over. Of a card that the model has not read, title, summary, pages and
 * place stay as they are: its new pages follow the old ones.
 */
import { withUnquotedParts } from '../ai/unquotedParts.ts';
import { markFiled } from '../db/filedWords.ts';
import { announceChange } from '../db/maps/announce.ts';
import { addChild, editNode, moveBranch } from '../db/maps/edits.ts';
import { getMindmap, getNode, listLinesTo, listOutline } from '../db/maps/mindmaps.ts';
import { keepModelStep } from '../db/maps/modelSteps.ts';
import { canHangUnder, insertNode, mapStep } from '../db/maps/rows.ts';
import { storeTogether } from '../db/storeTogether.ts';
import { markdownToSlides, parseDeck, serializeDeck } from '../shared/deck.ts';
import { log } from '../shared/log.ts';
import type { NodeChange, NodeTexts } from '../shared/records/learning.ts';
import type { FiledWords, MapChange } from '../shared/records/mapChange.ts';
import type { MindmapEdge, MindmapNode } from '../shared/records/mindmap.ts';
import { type KnownCards, readTexts } from './knownCards.ts';
import { nestListedSiblings } from './listedSiblings.ts';
import type { NodeProposal } from './nodeProposals.ts';
import { createParentSearch, type ParentSearch } from './parentSearch.ts';

/** What the model may replace of the cards that it changes. */
type ReadTexts = ReadonlyMap<number, readonly (keyof NodeTexts)[]>;

/** A change as undo and the next prompt need it, and the rows that it has written. */
interface Applied {
  change: NodeChange;
  rows: Pick<MapChange, 'nodes' | 'edges'>;
}

export interface AppliedChanges {
  changes: NodeChange[];
  /** Of the map since then. */
  version: number;
}

/** Every page can take them back. With words that are filed by them, these are open again then. */
export function applyNodeChangesWithUndo(
  mindmapId: number | null,
  proposals: readonly NodeProposal[],
  known: KnownCards,
  words?: FiledWords,
): AppliedChanges {
  return storeTogether(() => {
    const { changes, step } = applyProposals(mindmapId, proposals, known);
    if (words) markFiled(words);
    keepModelStep({ ...step, words });
    announceChange(step, true);
    return { changes, version: step.version };
  });
}

/** The changes, and the step that they make together. Without a map, or on one that is gone, there are none. */
function applyProposals(
  mindmapId: number | null,
  proposals: readonly NodeProposal[],
  known: KnownCards,
): { changes: NodeChange[]; step: MapChange } {
  if (mindmapId === null || !getMindmap(mindmapId)) {
    return { changes: [], step: { mindmap_id: 0, version: 0, nodes: [], edges: [] } };
  }
  const applied: Applied[] = [];
  const changed = new Set(proposals.flatMap(({ nodeId }) => nodeId ?? []));
  const read: ReadTexts = new Map(Array.from(changed, (id) => [id, readTexts(known, id)]));
  const step = mapStep(mindmapId, () => {
    const ordered = proposals.toSorted(
      (a, b) => (a.teachOrder ?? Infinity) - (b.teachOrder ?? Infinity) || 0,
    );
    const outline = listOutline(mindmapId);
    const parents = createParentSearch(outline);
    for (const proposal of nestListedSiblings(ordered, outline)) {
      const made = applyOrPassOver(mindmapId, proposal, read, parents);
      if (!made) continue;
      applied.push(made);
      parents.note(made.change);
    }
    return {
      nodes: applied.flatMap(({ rows }) => rows.nodes),
      edges: applied.flatMap(({ rows }) => rows.edges),
    };
  });
  return { changes: applied.map(({ change }) => change), step };
}

function applyOrPassOver(
  mindmapId: number,
  proposal: NodeProposal,
  read: ReadTexts,
  parents: ParentSearch,
): Applied | null {
  try {
    return storeTogether(() => {
      if (proposal.type === 'update') return update(mindmapId, proposal, read);
      if (proposal.type === 'move' && !read.get(proposal.nodeId ?? 0)?.length) return null;
      const parentId = parents.find(proposal);
      return proposal.type === 'create'
        ? create(mindmapId, parentId, proposal)
        : move(mindmapId, parentId, proposal);
    });
  } catch (error) {
    log.error('[LearningController] Failed to apply a node change:', error);
    return null;
  }
}

function create(mindmap_id: number, parent_id: number | null, proposal: NodeProposal): Applied | null {
  const { content = '', slides, teachOrder } = proposal;
  const title = proposal.title || (slides?.[0]?.title ?? '');
  const description = slides ? serializeDeck(slides) : (proposal.description ?? '');
  if (!title && !content && !description) return null;
  const texts = { title, content, description };
  const rows =
    parent_id === null
      ? mapStep(mindmap_id, () => ({ nodes: [insertNode({ mindmap_id, ...texts })] }))
      : addChild(parent_id, texts);
  const createdNode = rows.nodes[0]!.after as MindmapNode;
  const createdEdge = (rows.edges[0]?.after as MindmapEdge | undefined) ?? null;
  const edgeInput = createdEdge && {
    mindmap_id,
    source_node_id: createdEdge.source_node_id,
    target_node_id: createdEdge.target_node_id,
    edge_type: createdEdge.edge_type,
  };
  const undo = { createdNode, createdEdge, nodeInput: { mindmap_id, parent_id, ...texts }, edgeInput };
  return { rows, change: { type: 'create', nodeId: createdNode.id, title, teachOrder, undo } };
}

function update(mindmapId: number, proposal: NodeProposal, read: ReadTexts): Applied | null {
  const node = findNode(mindmapId, proposal.nodeId);
  if (!node) return null;
  const { teachOrder } = proposal;
  const isRead = (field: keyof NodeTexts) => read.get(node.id)!.includes(field);
  const title = (isRead('title') && proposal.title) || node.title;
  const texts = {
    title,
    content: isRead('content') ? proposal.content : undefined,
    description: newDeck(node, proposal, isRead('description')),
  };
  const isNew = (field: keyof typeof texts) => texts[field] !== undefined && texts[field] !== node[field];
  const fields = (['title', 'content', 'description'] as const).filter(isNew);
  if (fields.length === 0) return null;
  const after = Object.fromEntries(fields.map((field) => [field, texts[field]]));
  const undo = {
    before: { title: node.title, content: node.content, description: node.description },
    after: { title, ...after },
  };
  const rows = editNode({ id: node.id, ...after });
  return { rows, change: { type: 'update', nodeId: node.id, title, teachOrder, undo } };
}

/** Markdown is how models write an addition; whole pages take the place of the old ones. */
function newDeck({ description }: MindmapNode, proposal: NodeProposal, isRead: boolean): string | undefined {
  if (proposal.slides && isRead) return serializeDeck(withUnquotedParts(proposal.slides, description));
  const added = proposal.slides ?? markdownToSlides(proposal.description ?? '');
  return added.length > 0 ? serializeDeck([...parseDeck(description), ...added]) : undefined;
}

function move(mindmapId: number, parentId: number | null, proposal: NodeProposal): Applied | null {
  const node = findNode(mindmapId, proposal.nodeId);
  if (!node || parentId === null || parentId === node.parent_id || !canHangUnder(parentId, node.id))
    return null;
  const lineFrom = (source: number | null) =>
    listLinesTo(node.id).find((line) => line.source_node_id === source);
  const oldEdge = lineFrom(node.parent_id) ?? null;
  const rows = moveBranch(node.id, parentId);
  const undo = {
    oldParentId: node.parent_id,
    oldLevel: node.level,
    oldSortOrder: node.sort_order,
    oldEdge,
    newEdge: lineFrom(parentId)!,
  };
  const { teachOrder } = proposal;
  return { rows, change: { type: 'move', nodeId: node.id, title: node.title, teachOrder, undo } };
}

function findNode(mindmapId: number, id: number | undefined): MindmapNode | null {
  const node = id === undefined ? null : getNode(id);
  return node?.mindmap_id === mindmapId ? node : null;
}
