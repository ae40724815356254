/** The flashcards that the page has: the newest ones, and of the older ones those that a search has brought. */
import { createEffect, createMemo, createSignal, onCleanup } from 'solid-js';
import { MOST_LISTED_CARDS, type ReviewCard } from '../../shared/records/flashcard.ts';
import { createHostData } from '../ui/hostData.ts';

/** Until somebody who types has most probably written his word. */
const TYPING_MS = 250;

const say = () => '加载闪卡列表失败，请点击刷新重试';

export function createKnownCards(searchText: () => string) {
  const newest = createHostData('flashcards', () => desktopAPI.review.listAll(), { say });
  const isCut = () => newest()?.length === MOST_LISTED_CARDS;
  const keyword = createMemo(() => (isCut() ? searchText().trim() : ''));
  const [asked, setAsked] = createSignal('');
  createEffect(() => {
    const timer = setTimeout(setAsked, TYPING_MS, keyword());
    onCleanup(() => clearTimeout(timer));
  });
  const found = createHostData('older flashcards', (keyword) => desktopAPI.review.listAll({ keyword }), {
    of: () => asked() || null,
    say,
  });

  return {
    newest,
    /** There are older cards, which only a search brings. */
    isCut,
    isSearching: () => keyword() !== asked() || found.loading,
    byId: createMemo(() => new Map([...(newest() ?? []), ...(found() ?? [])].map((card) => [card.id, card]))),
    error: () => newest.error || found.error,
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
