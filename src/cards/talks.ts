/** What was said in review about cards and nodes, as it is handed over to be filed into the maps. */
import { readMaterialsOf, type SubjectIds } from '../db/cards/questions.ts';
import { getReviewCard } from '../db/cards/reviewCards.ts';
import { getMindmap, getNode } from '../db/maps/mindmaps.ts';
import { nodeMaterial } from '../maps/nodeMaterial.ts';
import type { NodeTexts } from '../shared/records/learning.ts';
import type { MindmapNode } from '../shared/records/mindmap.ts';
import type { ReviewMessage } from '../shared/records/reviewQuestion.ts';
import { clipMaterials } from './materials.ts';
import { nodeNotes } from './questionSubject.ts';

const TALKS_MAX_CHARS = 100_000;

/** All that was said about one card or node. */
export interface Talk extends SubjectIds {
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

export function gatherTalks(said: readonly ReviewMessage[]): Talk[] {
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

/** As many as one request holds: whoever has asked for months and never filed has more. */
export function latestTalks(talks: readonly Talk[]): Talk[] {
  let chars = 0;
  const latest = talks
    .toSorted((a, b) => b.lastSaid - a.lastSaid)
    .filter(({ payload }, index) => {
      chars += JSON.stringify(payload).length;
      return index === 0 || chars <= TALKS_MAX_CHARS;
    });
  return talks.filter((talk) => latest.includes(talk));
}

/** The notes of a node that was talked about tell its title and summary, but lack the charts of its lecture. */
export function notedTexts({ node }: Talk): [number, Partial<NodeTexts>][] {
  return node ? [[node.id, { title: node.title, content: node.content }]] : [];
}
