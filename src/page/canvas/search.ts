/** Finds nodes by what is written on their card, the slides included. */
import { deckToPlainText } from '../../shared/deckText.ts';
import type { NodeMap } from '../../shared/tree.ts';

interface KeptDeck {
  description: string;
  text: string;
}

export function createNodeSearch() {
  /** Reading the decks of a large map takes a quarter of a second, and every key press asks for them. */
  const decks = new Map<string, KeptDeck>();

  function deckText(id: string, description: string): string {
    let kept = decks.get(id);
    if (kept?.description !== description) {
      kept = { description, text: deckToPlainText(description).toLowerCase() };
      decks.set(id, kept);
    }
    return kept.text;
  }

  /** The keys of the matching nodes in map order. A deck that is still to come is passed over. */
  return (nodes: NodeMap, text: string): string[] => {
    const query = text.toLowerCase().trim();
    if (!query) return [];
    const matches: string[] = [];
    for (const [id, { title, content, description }] of nodes) {
      const found =
        title.toLowerCase().includes(query) ||
        content.toLowerCase().includes(query) ||
        (description !== null && deckText(id, description).includes(query));
      if (found) matches.push(id);
    }
    return matches;
  };
}
