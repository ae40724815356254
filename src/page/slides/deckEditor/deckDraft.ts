/** The pages of a deck while they are edited. Until the first edit they follow the node, whose answer may still come. */
import { createMemo, createSignal } from 'solid-js';
import {
  narrationOfSteps,
  parseDeck,
  type Slide,
  type SlideStep,
  serializeDeck,
  stepsFromNarration,
} from '../../../shared/deck.ts';
import { markdownToSpeechText } from '../../../shared/speechText.ts';

export interface DraftPage {
  /** Stays with the page wherever it is moved. */
  readonly id: number;
  readonly slide: Slide;
  /** As it was before the edits: whoever takes a change of the narration back gets its steps back, too. */
  readonly original: Slide;
}

const EMPTY_SLIDE: Slide = { title: '', body: '', narration: '', steps: [] };

/** A new narration is one step. What the old ones lit belonged to other words; what they showed, no field brings back. */
function narrated(narration: string, { steps }: Slide): Pick<Slide, 'narration' | 'steps'> {
  const shown: Partial<SlideStep> = Object.assign({}, ...steps.toReversed());
  const step: SlideStep = { ...shown, say: narration, light: [] };
  const isEmpty = !narration.trim() && Object.keys(step).length === 2;
  return { narration, steps: isEmpty ? [] : [step] };
}

/** What a page without a narration of its own says. */
function ownWords({ title, body }: Slide): string {
  return narrationOfSteps(stepsFromNarration(markdownToSpeechText(body) || title));
}

function readsItself(slide: Slide): boolean {
  const [step, second] = slide.steps;
  return !second && step?.light.length === 0 && slide.narration === ownWords(slide);
}

/** What a silent step shows would not be stored. */
function spoken(slide: Slide): Slide {
  const speak = (step: SlideStep) => (step.say.trim() ? step : { ...step, say: ownWords(slide) });
  return { ...slide, steps: slide.steps.map(speak) };
}

const toText = (pages: readonly DraftPage[]) => serializeDeck(pages.map((page) => spoken(page.slide)));

let lastId = 0;
const toPage = (slide: Slide): DraftPage => ({ id: ++lastId, slide, original: slide });

/** `left` are pages that somebody was editing when the page went away. */
export function createDeckDraft(description: () => string, left: readonly Slide[] | null = null) {
  const opened = createMemo(() => parseDeck(description()).map(toPage));
  const [edited, setEdited] = createSignal<readonly DraftPage[] | null>(left?.map(toPage) ?? null);
  const [wanted, setWanted] = createSignal(0);
  const [deleteArmed, setDeleteArmed] = createSignal(false);
  const pages = () => edited() ?? opened();
  const selected = () => Math.max(0, Math.min(wanted(), pages().length - 1));
  const current = () => pages()[selected()];
  const openedText = createMemo(() => toText(opened()));
  const text = createMemo(() => toText(pages()));

  function show(next: readonly DraftPage[], index: number): void {
    setEdited(next);
    select(index);
  }

  function select(index: number): void {
    setWanted(index);
    setDeleteArmed(false);
  }

  function write(id: number, change: (page: DraftPage) => Partial<Slide>): void {
    setEdited(
      pages().map((page) => (page.id === id ? { ...page, slide: { ...page.slide, ...change(page) } } : page)),
    );
  }

  /** A page that reads its own text aloud goes on doing so: it must not say a word that was corrected. */
  function writeText(id: number, text: Partial<Pick<Slide, 'title' | 'body'>>): void {
    write(id, ({ slide }) =>
      readsItself(slide) ? { ...text, ...narrated(ownWords({ ...slide, ...text }), slide) } : text,
    );
  }

  return {
    pages,
    selected,
    current,
    select,
    deleteArmed,
    /** Null as long as nothing was touched. */
    editedSlides: () => edited()?.map(({ slide }) => slide) ?? null,
    /** An empty page is no change yet. */
    isChanged: () => text() !== openedText(),

    add: () => show([...pages(), toPage(EMPTY_SLIDE)], pages().length),
    replaceAll: (slides: readonly Slide[]) => show(slides.map(toPage), 0),
    move(by: 1 | -1): void {
      const from = selected();
      const next = [...pages()];
      const [page] = next.splice(from, 1);
      next.splice(from + by, 0, page!);
      setEdited(next);
      setWanted(from + by);
    },
    /** The first call only asks for the second. */
    remove(): void {
      if (!deleteArmed()) setDeleteArmed(true);
      else show(pages().toSpliced(selected(), 1), selected());
    },

    writeText,
    writeNarration: (id: number, narration: string) =>
      write(id, ({ original }) =>
        narration === original.narration
          ? { narration, steps: original.steps }
          : narrated(narration, original),
      ),
    appendToBody(id: number, lines: string): void {
      const body = pages().find((page) => page.id === id)?.slide.body;
      writeText(id, { body: body ? `${body.trimEnd()}\n${lines}` : lines });
    },

    /** What to store; nothing when a description that could not be read as a deck would be lost for no new page. */
    description: (): string | undefined => (text() || opened().length > 0 ? text() : undefined),
  };
}

export type DeckDraft = ReturnType<typeof createDeckDraft>;
