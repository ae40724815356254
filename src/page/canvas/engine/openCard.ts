/** The one card that is open, the page that each card shows, and the size of every card as it is now. */
import type { LightNode } from '../../../shared/records/mindmap.ts';
import { measureCollapsedCard, measureExpandedCard } from '../card/measure.ts';
import type { CardMeasure } from '../card/model.ts';
import { shownInRecall } from '../recallMask.ts';
import type { CanvasScope } from '../scope.ts';

export function createOpenCard({ cv, render }: Pick<CanvasScope, 'cv' | 'render'>) {
  const pages = new Map<string, number>();
  let openId: string | null = null;
  /** Laying out a deck is the one measure that costs; it is kept with the texts and the page it was made for. */
  let kept: { node: LightNode; page: number; measure: CardMeasure } | null = null;

  const pageOf = (id: string) => pages.get(id) ?? 0;

  function measureOpen(node: LightNode): CardMeasure {
    const page = pageOf(String(node.id));
    if (!kept || kept.page !== page || !sameTexts(kept.node, node)) {
      kept = { node, page, measure: measureExpandedCard(node, page, render) };
    }
    return kept.measure;
  }

  return {
    get id(): string | null {
      return openId;
    },
    /** Opens another card, or none; a newly opened card begins at its first page. False when nothing changed. */
    open(id: string | null): boolean {
      if (id === openId) return false;
      if (id !== null) pages.delete(id);
      openId = id;
      return true;
    },
    pageOf,
    setPage(id: string, page: number): void {
      pages.set(id, page);
    },
    /** The page drawn on a card: only the open one has pages. */
    renderedPageOf: (id: string) => (id === openId ? pageOf(id) : 0),
    /** Something else than its texts has changed what the open card holds. */
    remeasure(): void {
      kept = null;
    },
    /** Whether a card's size depends on more than its own texts. */
    isSpecial: (id: string) => id === openId || id === cv.canvasState.recallNodeId,
    measure(node: LightNode): CardMeasure {
      const shown = shownInRecall(node, cv.canvasState);
      const isOpen = shown === node && String(node.id) === openId;
      return isOpen ? measureOpen(node) : measureCollapsedCard(shown);
    },
  };
}

export type OpenCard = ReturnType<typeof createOpenCard>;

function sameTexts(a: LightNode, b: LightNode): boolean {
  return (
    a.id === b.id &&
    a.title === b.title &&
    a.content === b.content &&
    a.description === b.description &&
    a.recall_score === b.recall_score
  );
}
