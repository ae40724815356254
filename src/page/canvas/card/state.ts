/** What the open cards of one workspace look like besides their texts. */
import type { NodeId } from '../../../shared/tree.ts';
import { clamp } from '../geometry.ts';

const EXPANDED_MIN_WIDTH = 240;
const EXPANDED_MAX_WIDTH = 680;

export type CardActionHit = 'play-deck' | 'play-page' | 'recall' | 'animation' | 'narration';

export interface CardUiState {
  expandedWidth: number;
  /** Ids of the nodes whose narration box is open. */
  narrationOpen: Set<string>;
  /** Slide keys of animations that can play, and of those being made. */
  animReady: Set<string>;
  animPending: Set<string>;
  /** The action buttons that open cards have; "recall" shows only where it is allowed. */
  cardActions: readonly CardActionHit[];
}

export function createCardUiState(): CardUiState {
  return {
    expandedWidth: EXPANDED_MAX_WIDTH,
    narrationOpen: new Set(),
    animReady: new Set(),
    animPending: new Set(),
    cardActions: [],
  };
}

/** Gives true when the width has changed and the open card must be measured again. */
export function setExpandedCardWidth(width: number, state: CardUiState): boolean {
  const next = Math.round(clamp(width, EXPANDED_MIN_WIDTH, EXPANDED_MAX_WIDTH));
  if (next === state.expandedWidth) return false;
  state.expandedWidth = next;
  return true;
}

export function isNarrationOpen(nodeId: NodeId, state: CardUiState): boolean {
  return state.narrationOpen.has(String(nodeId));
}

/** Gives true when the narration box is open now. */
export function toggleNarration(nodeId: NodeId, state: CardUiState): boolean {
  const key = String(nodeId);
  if (state.narrationOpen.delete(key)) return false;
  state.narrationOpen.add(key);
  return true;
}

export function cardSlideKey(nodeId: NodeId, slideIndex: number): string {
  return `${nodeId}:${slideIndex}`;
}

export function isCardAnimReady(nodeId: NodeId, slideIndex: number, state: CardUiState): boolean {
  return state.animReady.has(cardSlideKey(nodeId, slideIndex));
}

export function isCardAnimPending(nodeId: NodeId, slideIndex: number, state: CardUiState): boolean {
  return state.animPending.has(cardSlideKey(nodeId, slideIndex));
}

export function cardSlideHasAnim(nodeId: NodeId, slideIndex: number, state: CardUiState): boolean {
  return isCardAnimReady(nodeId, slideIndex, state) || isCardAnimPending(nodeId, slideIndex, state);
}
