/** What of a turn is shown in the chat and read aloud: the same words, in the same order. */
import { getNode, listOutline } from '../db/maps/mindmaps.ts';
import type { NodeProposal } from '../maps/nodeProposals.ts';
import { findNodes } from '../maps/nodeRefs.ts';
import { parseDeck } from '../shared/deck.ts';
import { slideSpeechText } from '../shared/deckText.ts';
import { log } from '../shared/log.ts';
import { taughtChanges } from '../shared/playback/script.ts';
import type { NodeChange, SessionMessage } from '../shared/records/learning.ts';
import type { TeachingTurn } from './teachingTurn.ts';

type Spoken = Pick<SessionMessage, 'content' | 'playbill' | 'playbackSource' | 'playbackText'>;

export function composeMessage(
  mindmapId: number | null,
  { playbill, nodeProposals }: Pick<TeachingTurn, 'playbill' | 'nodeProposals'>,
  reply: string,
  changes: readonly NodeChange[],
  /** The learner has said something that the reply may answer: it is heard also beside a list of cards. */
  isAnswer = false,
): Spoken {
  const played = mindmapId === null ? [] : resolvePlaybill(mindmapId, playbill, changes);
  if (reply && isCorrection(nodeProposals, played)) return { content: reply, playbackSource: 'reply' };
  if (played.length > 0) {
    const cards = joined(played.map(spokenText));
    const list = played.map((nodeRef) => ({ nodeRef }));
    if (cards && reply && isAnswer) return { ...replyFirst(reply, cards), playbill: list };
    if (cards && reply) {
      log.warn(`[LearningController] 这一回合有放映脚本，reply 里的 ${reply.length} 字没有载体，已丢弃`);
    }
    return { content: cards || reply, playbill: list };
  }
  const taught = taughtChanges(changes).map(({ nodeId }) => nodeId);
  const slides = taught.some(cardText) ? joined(taught.map(spokenText)) : '';
  if (slides && reply) return replyFirst(reply, slides);
  return { content: slides || reply, playbackSource: slides ? 'slides' : 'reply' };
}

/** What answers the learner comes first, or the lesson would go on as if he had said nothing. */
function replyFirst(reply: string, cards: string): Spoken {
  return { content: `${reply}\n\n${cards}`, playbackSource: 'reply_then_slides', playbackText: reply };
}

/** The tutor says himself what he corrects. Played, his old cards would be read out from their first page. */
function isCorrection(proposals: readonly NodeProposal[], played: readonly number[]): boolean {
  const corrected = proposals.flatMap(({ type, nodeId = 0 }) => (type === 'update' ? nodeId : []));
  return (
    corrected.length > 0 &&
    !proposals.some(({ type }) => type === 'create') &&
    played.every((id) => corrected.includes(id))
  );
}

/** The cards that the tutor names, and the new ones that he doesn't. Without a list of his there is none. */
function resolvePlaybill(
  mindmapId: number,
  playbill: readonly (number | string)[],
  changes: readonly NodeChange[],
): number[] {
  if (playbill.length === 0) return [];
  const nodes = listOutline(mindmapId);
  const played = new Set<number>();
  for (const reference of playbill) {
    const [id] = findNodes([reference], nodes);
    if (id !== undefined && !played.has(id)) played.add(id);
    else log.warn(`[LearningController] 放映脚本有一个引用指不到当前导图的节点，已跳过：${reference}`);
  }
  const made = changes.filter(({ type }) => type === 'create').map(({ nodeId }) => nodeId);
  // Summaries alone would take the place of what the tutor says himself.
  if (played.size === 0 && !made.some(cardText)) return [];
  const order = [...played];
  // What stands above other cards was made before them, and leads in to them.
  let next: number | undefined;
  for (const id of made.reverse()) {
    if (!played.has(id)) order.splice(next === undefined ? order.length : order.indexOf(next), 0, id);
    next = id;
  }
  return order;
}

/** What is said on the slides of a card. */
function cardText(id: number): string {
  const node = getNode(id);
  if (!node) return '';
  const slides = parseDeck(node.description);
  return joined(
    slides.map((slide, index) => {
      const spoken = slideSpeechText(slide);
      const page = slides.length > 1 ? ` · 第 ${index + 1}/${slides.length} 页` : '';
      return spoken && `**${titleOf(node)}${page}**\n\n${spoken}`;
    }),
  );
}

/** A card without slides has its summary. */
function spokenText(id: number): string {
  const node = getNode(id);
  return cardText(id) || (node ? (node.content || titleOf(node)).replace(/\s+/g, ' ').trim() : '');
}

const titleOf = ({ id, title }: { id: number; title: string }) => title || `节点 ${id}`;

const joined = (parts: readonly string[]) => parts.filter(Boolean).join('\n\n---\n\n');
