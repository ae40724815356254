/** What somebody writes on a card and has not saved yet. Fields that he hasn't touched follow the card. */
import { createEffect, createMemo, createSignal, onCleanup, untrack } from 'solid-js';
import type { Slide } from '../../../shared/deck.ts';
import type { MindmapNode } from '../../../shared/records/mindmap.ts';
import { keepDraft, readDraft } from '../../ui/draft.ts';
import { createDeckDraft } from './deckDraft.ts';

const FIELDS = ['title', 'content', 'description'] as const;
export type CardTexts = Pick<MindmapNode, (typeof FIELDS)[number]>;

interface Written {
  title?: string;
  content?: string;
  slides: readonly Slide[] | null;
  /** What the touched fields said before. */
  over?: Partial<CardTexts>;
}

export function createCardDraft(card: () => CardTexts & Pick<MindmapNode, 'id'>) {
  const name = `card/${card().id}`;
  const left = readDraft<Written>(name);
  const [title, setTitle] = createSignal(left?.title);
  const [content, setContent] = createSignal(left?.content);
  const deck = createDeckDraft(() => card().description, left?.slides);

  const texts = createMemo<CardTexts>(() => ({
    title: title() ?? card().title,
    content: content() ?? card().content,
    // A description that can't be read as a deck stays until there is a page to take its place.
    description: deck.description() ?? card().description,
  }));
  const isTouched = {
    title: () => title() !== undefined,
    content: () => content() !== undefined,
    description: () => deck.editedSlides() !== null,
  };
  const over = createMemo<Partial<CardTexts>>((before) => {
    const touched = FIELDS.filter((field) => isTouched[field]());
    return Object.fromEntries(touched.map((field) => [field, before[field] ?? untrack(card)[field]]));
  }, left?.over ?? {});
  const isChanged = (field: keyof CardTexts) =>
    field === 'description' ? deck.isChanged() : texts()[field] !== card()[field];
  const unsaved = createMemo(() => FIELDS.filter((field) => field in over() && isChanged(field)));
  const isUnsaved = () => unsaved().length > 0;

  createEffect(() => {
    const written: Written = {
      title: title(),
      content: content(),
      slides: deck.editedSlides(),
      over: over(),
    };
    keepDraft(name, isUnsaved() ? written : null);
  });
  onCleanup(() => keepDraft(name, null));

  return {
    deck,
    texts,
    setTitle,
    setContent,
    isUnsaved,
    /** Whether saving would replace what was written elsewhere meanwhile. */
    isOvertaken: () => unsaved().some((field) => over()[field] !== card()[field]),
  };
}
