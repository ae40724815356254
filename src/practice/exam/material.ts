import { listNodeFlashcards } from '../../db/cards/flashcards.ts';
import { getNode } from '../../db/maps/mindmaps.ts';
import { shorten } from '../../shared/cutText.ts';
import { deckToNotes } from '../../shared/deckText.ts';

const TEXT_MAX_CHARS = 12_000;

export type ExamMaterial = ReturnType<typeof examMaterial>;

/** What the prompts are given about a node. The names of the fields reach the model as they stand. */
export function examMaterial(nodeId: number) {
  const node = getNode(nodeId);
  return {
    id: nodeId,
    title: node?.title ?? '',
    content: clipExamText(node?.content ?? ''),
    description: clipExamText(deckToNotes(node?.description ?? '')),
    cards: listNodeFlashcards(nodeId).map(({ front, back, correct_answer, importance }) => ({
      front,
      back,
      correct_answer,
      skipped: importance === 0,
    })),
  };
}

const clipExamText = (text: string) => shorten(text, TEXT_MAX_CHARS);
