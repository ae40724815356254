import { createEffect, createSignal, on, onCleanup } from 'solid-js';
import { renderMathAsText } from '../../../shared/mathText.ts';
import { SlideView } from '../SlideView.tsx';
import type { DraftPage } from './deckDraft.ts';

/** A diagram is drawn once its author pauses, not at every letter. */
const PAUSE_MS = 250;

/** The page as it will be read, beside the fields in which it is written. */
export function PagePreview(props: { page: DraftPage }) {
  const [shown, setShown] = createSignal(props.page);
  let timer = 0;
  createEffect(
    on(
      () => props.page,
      (page) => {
        clearTimeout(timer);
        if (page.id !== shown().id) setShown(page);
        else timer = window.setTimeout(() => setShown(page), PAUSE_MS);
      },
    ),
  );
  onCleanup(() => clearTimeout(timer));

  const slide = () => {
    const { slide } = shown();
    return { ...slide, title: renderMathAsText(slide.title), body: renderMathAsText(slide.body) };
  };

  return (
    <section class="deck-preview slide-sheet" aria-label="预览">
      <SlideView slide={slide()} />
    </section>
  );
}
