import { getNode } from '../db/maps/mindmaps.ts';
import { markdownToSlides, parseDeck } from '../shared/deck.ts';
import type { NodeProposal } from './nodeProposals.ts';

/**
 * What these models write about a card that is there already is meant as an addition: its pages stay, with their
 * narration and diagrams, and the new ones follow.
 */
export function withOldPages(proposal: NodeProposal): NodeProposal {
  const node = proposal.type === 'update' && proposal.nodeId ? getNode(proposal.nodeId) : null;
  if (!node || !proposal.description) return proposal;
  return { ...proposal, slides: [...parseDeck(node.description), ...markdownToSlides(proposal.description)] };
}
