/** Deck parsing, which a map search asks of every node at each key press. */
import { parseDeck, serializeDeck } from '../src/shared/deck.ts';
import { deckToPlainText } from '../src/shared/deckText.ts';
import { measure } from './measure.ts';

const DECKS = 2_000;
const DECK_BYTES = 16 * 1024;

export function benchDeck(): void {
  const decks = Array.from({ length: DECKS }, (_, index) => deckText(index));
  console.log(`Decks: ${DECKS} of ${DECK_BYTES / 1024} KB`);
  measure('parsed afresh', () => decks.forEach(parseDeck));
  measure('parsed again', () => decks.forEach(parseDeck), 20);
  measure('plain text for a search', () => decks.forEach(deckToPlainText));
  measure('plain text again', () => decks.forEach(deckToPlainText), 20);
}

/** Slides with some math, as models write them, up to the size of a long lecture. */
function deckText(seed: number): string {
  const slides: object[] = [];
  let deck = '';
  while (Buffer.byteLength(deck) < DECK_BYTES) {
    const page = slides.length + 1;
    slides.push({
      title: `第 ${page} 页：堆与优先队列 ${seed}`,
      body: `- 每次取出最小的元素\n- 插入与删除都是 $O(\\log n)$\n\n| 操作 | 次数 |\n|---|---|\n| 插入 | ${page} |`,
      steps: [
        { say: '堆是一棵完全二叉树，父节点总是不大于子节点。'.repeat(3), light: ['完全二叉树', '父节点'] },
        { say: '所以最小的元素一定在根上，取出它只要看一眼。'.repeat(3), light: ['最小的元素'] },
      ],
    });
    deck = serializeDeck(slides);
  }
  return deck;
}
