/** What is shown on the cards besides their texts. Only what really changes asks for a frame. */
import type { MasteryState } from '../../../shared/records/flashcard.ts';
import type { CardUiState } from '../card/state.ts';
import type { TextSelection } from '../markdown/model.ts';

export interface CardExtras {
  readonly render: CardUiState;
  renderedPageOf(id: string): number;
  isRecallAllowed(id: string): boolean;
  textSelection: TextSelection | null;
  showAskBubble: boolean;
  flashcardCounts: ReadonlyMap<string, number>;
  nodeMastery: ReadonlyMap<string, MasteryState>;
  /** The step of the narration that a card's text and diagrams have reached, and the labels that its chart has. */
  diagramReveal: ReadonlyMap<string, number>;
  chartReveal: ReadonlyMap<string, number>;
}

type Sources = Pick<CardExtras, 'render' | 'renderedPageOf' | 'isRecallAllowed'>;

export function createCardExtras(sources: Sources, requestFrame: () => void) {
  const shown: CardExtras = {
    ...sources,
    textSelection: null,
    showAskBubble: false,
    flashcardCounts: new Map(),
    nodeMastery: new Map(),
    diagramReveal: new Map(),
    chartReveal: new Map(),
  };

  function show(change: Partial<CardExtras>): void {
    const names = Object.keys(change) as (keyof CardExtras)[];
    if (names.every((name) => sameContent(change[name], shown[name]))) return;
    Object.assign(shown, change);
    requestFrame();
  }

  return {
    shown: shown as Readonly<CardExtras>,
    show,
    /** Below 0 everything is shown. */
    reveal(what: 'diagramReveal' | 'chartReveal', id: string, value: number): void {
      const steps = new Map(shown[what]);
      if (value < 0) steps.delete(id);
      else steps.set(id, value);
      show({ [what]: steps });
    },
  };
}

function sameContent(a: unknown, b: unknown): boolean {
  if (!(a instanceof Map && b instanceof Map)) return a === b;
  return a.size === b.size && Array.from(a).every(([key, value]) => b.get(key) === value);
}
