import { createEffect, createSignal, For, onCleanup, onMount, Show } from 'solid-js';
import { namedTitles } from '../../shared/namedTitles.ts';
import type { SourceText } from '../../shared/records/learning.ts';
import { DrawnMarkdown } from '../slides/DrawnMarkdown.tsx';
import { ConfirmInline } from '../ui/ConfirmInline.tsx';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import { createHostData } from '../ui/hostData.ts';
import { BookText } from './BookText.tsx';

const LONGEST_QUOTE = 4000;

interface SourceTextReaderProps {
  lessonId: number;
  fontPx: number;
  onQuoteAsk: (text: string) => void;
  onGenerateMap: (sourceText: string, title: string) => void;
  /** A map is being made of a source text. */
  generating: boolean;
}

interface Quote {
  text: string;
  x: number;
  y: number;
}

/** The text on which a lesson rests. A passage of it can be asked about. */
export function SourceTextReader(props: SourceTextReaderProps) {
  let text!: HTMLDivElement;
  const segments = createHostData('source text', (id) => desktopAPI.learning.getLessonSource(id), {
    of: () => props.lessonId,
    on: [desktopAPI.onScheduleChanged],
  });
  let isOpened = false;
  createEffect(() => {
    const texts = segments();
    if (!texts || isOpened) return;
    isOpened = true;
    // Once they are drawn.
    queueMicrotask(() => beginningOf(texts, text)?.scrollIntoView());
  });
  const [quote, setQuote] = createSignal<Quote | null>(null);

  /** A mouse is drawing the selection: the button would be in its way. */
  let isDrawing = false;
  /** Some phones take the selection away with the tap on the button. */
  let pressedOn: Quote | null = null;

  /** On a phone the handles of a selection are moved without a press that could be heard here. */
  const followSelection = () => {
    if (!isDrawing) setQuote(selectedIn(text) ?? pressedOn);
  };
  /** Once the selection is what the press has made of it. */
  const release = () => {
    isDrawing = false;
    setTimeout(followSelection);
  };
  onMount(() => {
    document.addEventListener('selectionchange', followSelection);
    document.addEventListener('pointerup', release);
    onCleanup(() => {
      document.removeEventListener('selectionchange', followSelection);
      document.removeEventListener('pointerup', release);
    });
  });
  const forget = () => {
    pressedOn = null;
    setQuote(null);
  };
  const ask = () => {
    props.onQuoteAsk(quote()!.text);
    forget();
    getSelection()?.removeAllRanges();
  };

  return (
    <div class="class-view class-source">
      <div
        ref={text}
        class="class-text"
        style={{ 'font-size': `${props.fontPx}px` }}
        onPointerDown={(event) => {
          pressedOn = null;
          isDrawing = event.pointerType === 'mouse';
        }}
        onScroll={forget}
      >
        <ErrorLine text={segments.error} />
        <For each={segments()}>
          {({ title, source_text, is_markdown }) => (
            <section>
              <header>
                <strong title={title}>{title}</strong>
                <ConfirmInline
                  class="btn-small"
                  title="把整段原文一比一还原为思维导图"
                  confirm="生成导图"
                  harmless
                  onlyFingers
                  outlined
                  disabled={props.generating || source_text.trim() === ''}
                  onConfirm={() => props.onGenerateMap(source_text, title || '原文')}
                >
                  {props.generating ? '生成中…' : '生成思维导图'}
                </ConfirmInline>
              </header>
              {is_markdown ? <DrawnMarkdown breaks text={source_text} /> : <BookText text={source_text} />}
            </section>
          )}
        </For>
      </div>
      <Show when={quote()}>
        {(shown) => (
          <button
            type="button"
            class="class-quote-ask btn btn-primary btn-small"
            style={{ left: `${shown().x}px`, top: `${shown().y}px` }}
            onPointerDown={(event) => {
              // The selection stays.
              event.preventDefault();
              pressedOn = selectedIn(text) ?? shown();
            }}
            onClick={ask}
          >
            引用提问
          </button>
        )}
      </Show>
    </div>
  );
}

/** Where the lesson's own part begins, unless that is at the top: several lessons can rest on one text. */
function beginningOf(texts: readonly SourceText[], shown: Element): Element | undefined {
  const at = texts.findIndex(({ part }) => part !== null);
  const section = shown.querySelectorAll('section')[at];
  if (!section) return;
  const titles = [...section.querySelectorAll('h1, h2, h3, h4, h5, h6, .book-text > p')];
  const nameOf = (title: Element) => title.textContent!.trim();
  const [first] = namedTitles(texts[at]!.part!, titles.map(nameOf));
  return titles.find((title) => nameOf(title) === first) ?? (at > 0 ? section : undefined);
}

/** What is selected, and the place 6 pixels under its middle. */
function selectedIn(text: Element): Quote | null {
  const selection = getSelection();
  const selected = selection?.toString().trim();
  if (!selection || !selected || selection.rangeCount === 0) return null;
  const range = selection.getRangeAt(0);
  if (!text.contains(range.startContainer) || !text.contains(range.endContainer)) return null;
  const { left, width, bottom, height } = range.getBoundingClientRect();
  if (width === 0 && height === 0) return null;
  return { text: selected.slice(0, LONGEST_QUOTE), x: left + width / 2, y: bottom + 6 };
}
