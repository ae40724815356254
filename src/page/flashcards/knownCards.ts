/** The flashcards that the page has: the newest ones, and of the older ones those that were looked for. */
import { createEffect, createMemo, createSignal, onCleanup } from 'solid-js';
import { MOST_LISTED_CARDS, type ReviewCard } from '../../shared/records/flashcard.ts';
import { createHostData } from '../ui/hostData.ts';
import type { CardFilter } from './cardFilter.ts';

/** Until somebody who types has most probably written his word. */
const TYPING_MS = 250;

const say = () => '加载闪卡列表失败，请点击刷新重试';

export function createKnownCards(filter: () => CardFilter) {
  const newest = createHostData('flashcards', () => desktopAPI.review.listAll(), { say });
  const isCut = () => newest()?.length === MOST_LISTED_CARDS;
  /** What the newest cards alone can't tell. */
  const wanted = createMemo(
    () => {
      const { text, collection } = filter();
      if (!isCut() || (text.trim() === '' && collection === 'all')) return null;
      return { keyword: text, collected: collection === 'all' ? null : collection === 'collected' };
    },
    null,
    { equals: (a, b) => a?.keyword === b?.keyword && a?.collected === b?.collected },
  );
  const [asked, setAsked] = createSignal(wanted());
  createEffect(() => {
    const timer = setTimeout(setAsked, TYPING_MS, wanted());
    onCleanup(() => clearTimeout(timer));
  });
  const found = createHostData('older flashcards', (asked) => desktopAPI.review.listAll(asked), {
    of: asked,
    say,
  });

  return {
    newest,
    /** There are older cards, which only a search brings. */
    isCut,
    isSearching: () => wanted() !== asked() || found.loading,
    byId: createMemo(() => new Map([...(newest() ?? []), ...(found() ?? [])].map((card) => [card.id, card]))),
    error: () => newest.error || found.error,
    reload: () => Promise.all([newest.reload(), found.reload()]),
    /** What the cards have in common from now on; null when they are gone. */
    change(ids: readonly number[], becomes: Partial<ReviewCard> | null): void {
      const changed = new Set(ids);
      for (const list of [newest, found]) {
        list.change((cards) =>
          cards.flatMap((card) => (changed.has(card.id) ? (becomes ? { ...card, ...becomes } : []) : card)),
        );
      }
    },
  };
}
