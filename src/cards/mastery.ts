/** How well the learner remembers what the cards of each node ask: a node is as strong as its weakest card. */
import { listMapCards, type NodeCard } from '../db/cards/reviewCards.ts';
import type { MasteryState } from '../shared/records/flashcard.ts';
import { cardRetrievability } from './fsrs.ts';

export const STRONG_RETRIEVABILITY = 0.9;
const GROWING_AT = 0.7;

export interface NodeCards {
  node_id: number;
  /** All, also those out of review. */
  cards: number;
  live_cards: number;
  /** Live cards that were never reviewed. */
  fresh: number;
  due: number;
  /** The lowest probability of recall among the live cards that were ever reviewed; null without any. */
  weakest: number | null;
}

/** The nodes of a map that have cards. */
export function readNodeCards(mindmapId: number): NodeCards[] {
  const now = new Date();
  const byNode = new Map<number, NodeCards>();
  for (const card of listMapCards(mindmapId)) {
    const { node_id } = card;
    const node = byNode.get(node_id) ?? { node_id, cards: 0, live_cards: 0, fresh: 0, due: 0, weakest: null };
    byNode.set(node_id, addCard(node, card, now));
  }
  return [...byNode.values()];
}

function addCard(node: NodeCards, card: NodeCard, now: Date): NodeCards {
  const cards = node.cards + 1;
  if (!card.live) return { ...node, cards };
  const isFresh = card.last_review === null && card.repetitions === 0;
  const isDue = (card.next_review ?? 0) <= now.getTime() / 1000;
  return {
    ...node,
    cards,
    live_cards: node.live_cards + 1,
    fresh: node.fresh + Number(isFresh),
    due: node.due + Number(isDue),
    // What was never asked is not forgotten.
    weakest: isFresh ? node.weakest : Math.min(node.weakest ?? 1, cardRetrievability(card, now)),
  };
}

export function masteryLevel({
  cards,
  live_cards,
  fresh,
  due,
  weakest,
}: Omit<NodeCards, 'node_id'>): MasteryState {
  if (live_cards === 0) return cards > 0 ? 'muted' : 'uncarded';
  if (weakest !== null && weakest < GROWING_AT) return 'weak';
  if (weakest === null || fresh > 0) return 'unpracticed';
  // Cards fall due at whole days, when some are remembered a little better than that.
  return weakest >= STRONG_RETRIEVABILITY && due === 0 ? 'strong' : 'growing';
}
