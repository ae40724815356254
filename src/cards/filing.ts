/**
 * Files what was said in a round of review into the maps. Each map is done by itself: its changes and the mark on its talks
 * are written together, so that a failure of the next one repeats nothing.
 */
import { askModel } from '../ai/askModel.ts';
import { MARKERS } from '../ai/prompts/learning/markers.ts';
import { reviewSync } from '../ai/prompts/learning/reviewSync.ts';
import {
  listReviewMessages,
  markThreadsFiled,
  readMaterialsOf,
  type SubjectIds,
} from '../db/cards/questions.ts';
import { getReviewCard } from '../db/cards/reviewCards.ts';
import { getMindmap, getNode, listOutline } from '../db/maps/mindmaps.ts';
import { failureMessage } from '../db/storageFailure.ts';
import { buildDisclosure } from '../maps/disclosure.ts';
import type { KnownCards } from '../maps/knownCards.ts';
import { applyNodeChangesWithUndo } from '../maps/nodeChanges.ts';
import { loadNodeDetails, type NodeDetails, renderNodeDetails } from '../maps/nodeDetails.ts';
import { nodeMaterial } from '../maps/nodeMaterial.ts';
import { type NodeProposal, readNodeProposals } from '../maps/nodeProposals.ts';
import { renderDisclosedMap } from '../maps/outline.ts';
import { asText } from '../shared/looseValues.ts';
import type { NodeChange, NodeTexts } from '../shared/records/learning.ts';
import type { MindmapNode, OutlineNode } from '../shared/records/mindmap.ts';
import type { ReviewMessage, ReviewSync, SyncChange, SyncResult } from '../shared/records/reviewQuestion.ts';
import { titleKey } from '../shared/titleKey.ts';
import { clipMaterials } from './materials.ts';
import { nodeNotes } from './questionSubject.ts';
import { isBeingFiled, whileFiling } from './threads.ts';

const ROUNDS_PER_MAP = 4;
const TALKS_MAX_CHARS = 100_000;
/** Of one request for more of the map. */
const MOST_REFERENCES = 15;
const NO_MAP = '这个复习对象没有挂在可更新的思维导图上';

/** All that was said about one card or node. */
interface Talk extends SubjectIds {
  mindmapId: number | null;
  /** Where the map is opened for it. */
  nodeId: number | null;
  /** The node that the model reads with it. */
  node: MindmapNode | null;
  threadIds: number[];
  lastSaid: number;
  /** The titles of materials for which there is no room. */
  leftOut: string[];
  /** As the model reads it. */
  payload: object;
}

export async function syncMindmap(roundId: number): Promise<ReviewSync> {
  const said = listReviewMessages({ round_id: roundId }, true).filter(
    ({ session_id }) => !isBeingFiled(session_id!),
  );
  if (said.length === 0) return { results: [], skipped: [], no_new_threads: true };
  const talks = gatherTalks(said);
  const homeless = talks.filter(({ mindmapId }) => mindmapId === null);
  const mindmapIds = new Set(talks.flatMap(({ mindmapId }) => mindmapId ?? []));
  return whileFiling(threadsOf(talks), async () => {
    const failures: unknown[] = [];
    const results: SyncResult[] = [];
    for (const id of mindmapIds) {
      const own = talks.filter(({ mindmapId }) => mindmapId === id);
      results.push(
        await fileIntoMap(id, own).catch((error) => {
          failures.push(error);
          return { ...untouched(id), failure: failureMessage(error) };
        }),
      );
    }
    // What was done for one map is told, whatever has become of the others.
    if (failures.length > 0 && failures.length === results.length) throw failures[0];
    markThreadsFiled(threadsOf(homeless));
    const skipped = homeless.map(({ card_id, node_id }) => ({ card_id, node_id, reason: NO_MAP }));
    return { results, skipped, no_new_threads: false };
  });
}

const threadsOf = (talks: readonly Talk[]) => talks.flatMap(({ threadIds }) => threadIds);

function gatherTalks(said: readonly ReviewMessage[]): Talk[] {
  const bySubject = new Map<string, ReviewMessage[]>();
  for (const message of said) {
    const subject = `${message.card_id}/${message.node_id}`;
    bySubject.set(subject, [...(bySubject.get(subject) ?? []), message]);
  }
  return [...bySubject.values()].map(toTalk);
}

function toTalk(messages: readonly ReviewMessage[]): Talk {
  const first = messages[0]!;
  const { card_id, node_id } = first;
  const { subject, nodeId, node, mindmapId } = card_id ? cardSubject(card_id, first) : nodeSubject(first);
  const threadIds = [...new Set(messages.map(({ session_id }) => session_id!))];
  const handedIn = readMaterialsOf(threadIds);
  const materials = clipMaterials(handedIn);
  const sent = new Set(materials.map(({ text }) => text));
  const payload = {
    subject_kind: card_id ? 'card' : 'node',
    [card_id ? 'card' : 'node']: subject,
    messages: messages.map(({ role, content }) => ({ role, content })),
    materials: materials.length > 0 ? materials : undefined,
  };
  // A class remembers its map also when that is gone.
  const isThere = mindmapId !== null && getMindmap(mindmapId) !== null;
  return {
    card_id,
    node_id,
    nodeId,
    node,
    mindmapId: isThere ? mindmapId : null,
    threadIds,
    lastSaid: messages.at(-1)!.created_at,
    leftOut: handedIn.flatMap(({ title, text }) => (sent.has(text) ? [] : title)),
    payload,
  };
}

/** Of a card that is gone, the message still knows the question. */
function cardSubject(cardId: number, message: ReviewMessage) {
  const card = getReviewCard(cardId);
  const nodeId = card ? card.node_id : message.card_node_id;
  const subject = {
    front: card?.front ?? message.card_front,
    correct_answer: card?.correct_answer ?? '',
    explanation: card?.back ?? '',
    lesson_title: card?.lesson_title || card?.segment_title || message.lesson_title,
    course_name: card?.course_name ?? message.course_name,
    linked_node_id: nodeId,
  };
  return { subject, nodeId, node: null, mindmapId: card?.mindmap_id ?? message.mindmap_id };
}

function nodeSubject({ node_id, node_title, mindmap_id }: ReviewMessage) {
  const node = node_id ? getNode(node_id) : null;
  if (!node) {
    const subject = { title: node_title, linked_node_id: null };
    return { subject, nodeId: null, node, mindmapId: node_id ? null : mindmap_id };
  }
  const { id, title, path } = nodeMaterial(node);
  const subject = { title, path, notes: nodeNotes(node), linked_node_id: id };
  return { subject, nodeId: id, node, mindmapId: node.mindmap_id };
}

async function fileIntoMap(mindmapId: number, all: readonly Talk[]): Promise<SyncResult> {
  const talks = latestTalks(all);
  const { reply, proposals, known, isDecided } = await askForProposals(mindmapId, talks);
  const words = { threads: threadsOf(talks), isFiled: true };
  const changes = isDecided ? applyNodeChangesWithUndo(mindmapId, proposals, known, words).changes : [];
  const count = (type: SyncChange['type']) => changes.filter((change) => change.type === type).length;
  return {
    ...untouched(mindmapId),
    reply,
    counts: { create: count('create'), update: count('update'), move: count('move') },
    changes: firstOfEachNode(changes),
    filed: isDecided,
    waiting: all.length - talks.length,
    left_out: talks.flatMap(({ leftOut }) => leftOut),
  };
}

const untouched = (mindmapId: number): SyncResult => ({
  mindmap_id: mindmapId,
  mindmap_title: getMindmap(mindmapId)?.title || `导图 #${mindmapId}`,
  reply: '',
  counts: { create: 0, update: 0, move: 0 },
  changes: [],
  filed: false,
  failure: '',
  waiting: 0,
  left_out: [],
});

/** As many as one request holds: whoever has asked for months and never filed has more. */
function latestTalks(talks: readonly Talk[]): Talk[] {
  let chars = 0;
  const latest = talks
    .toSorted((a, b) => b.lastSaid - a.lastSaid)
    .filter(({ payload }, index) => {
      chars += JSON.stringify(payload).length;
      return index === 0 || chars <= TALKS_MAX_CHARS;
    });
  return talks.filter((talk) => latest.includes(talk));
}

function firstOfEachNode(changes: readonly NodeChange[]): SyncChange[] {
  const byNode = new Map<number, SyncChange>();
  for (const { nodeId: node_id, type, title } of changes) {
    if (!byNode.has(node_id)) byNode.set(node_id, { node_id, type, title });
  }
  return [...byNode.values()];
}

interface Decision {
  reply: string;
  proposals: NodeProposal[];
  known: KnownCards;
  /** False for a model that would still rather read than write. */
  isDecided: boolean;
}

/** The model sees the part of the map around the talks, and may ask for more of it. */
async function askForProposals(mindmapId: number, talks: readonly Talk[]): Promise<Decision> {
  const discussed = talks.flatMap(({ nodeId }) => nodeId ?? []);
  const asked = new Set<number>();
  // Of a node that was talked about itself, the talk tells what stands on it.
  const behindCards = talks.flatMap(({ card_id, nodeId }) => (card_id && nodeId) || []);
  let details: NodeDetails = loadNodeDetails(mindmapId, behindCards);
  let reply = '';
  for (let round = 1; ; round++) {
    const nodes = listOutline(mindmapId);
    const disclosure = buildDisclosure(nodes, new Set([...discussed, ...asked]));
    const { fields } = await askModel({
      title: '复习 · 聊天沉淀导图',
      spec: reviewSync,
      payload: { chat_threads: talks.map(({ payload }) => payload) },
      values: {
        total: disclosure.total,
        hidden: disclosure.hidden,
        skeleton: [renderDisclosedMap(disclosure), detailsBlock(details)].filter(Boolean).join('\n\n'),
        allDisclosed: round === ROUNDS_PER_MAP,
      },
      emptyMessage: '导图整理返回空结果',
    });
    reply = asText(fields.reply) || reply;
    const proposals = readNodeProposals(fields.node_proposals);
    const wanted = Array.isArray(fields.load_nodes) ? fields.load_nodes.slice(0, MOST_REFERENCES) : [];
    const found = wanted.flatMap((reference) => findNode(nodes, reference) ?? []);
    if (round === ROUNDS_PER_MAP || found.every((id) => asked.has(id) && details.has(id))) {
      const known = new Map([...talks.flatMap(notedTexts), ...details]);
      return { reply, proposals, known, isDecided: proposals.length > 0 || wanted.length === 0 };
    }
    for (const id of found) asked.add(id);
    details = loadNodeDetails(mindmapId, found, details);
  }
}

/** The notes of a node that was talked about tell its title and summary, but lack the charts of its lecture. */
function notedTexts({ node }: Talk): [number, Partial<NodeTexts>][] {
  return node ? [[node.id, { title: node.title, content: node.content }]] : [];
}

/** What stands on the nodes that the model may add to. */
function detailsBlock(details: NodeDetails): string {
  return details.size > 0 ? `${MARKERS.nodeDetails}\n${renderNodeDetails(details)}` : '';
}

/** A number is an id, a text a title. */
function findNode(nodes: readonly OutlineNode[], reference: unknown): number | undefined {
  const isMeant =
    typeof reference === 'number'
      ? ({ id }: OutlineNode) => id === reference
      : ({ title }: OutlineNode) => titleKey(title) === titleKey(reference);
  return nodes.find(isMeant)?.id;
}
