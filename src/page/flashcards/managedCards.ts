/** All flashcards, which of them are listed and selected, and what the learner does with them. */
import { batch, createMemo, createSignal } from 'solid-js';
import { createQueue } from '../../shared/queue.ts';
import type { ReviewCard } from '../../shared/records/flashcard.ts';
import { createActions } from '../ui/actions.ts';
import { IMPORTANCE_LABELS, isOutOfReview, reviewObstacle } from '../ui/cardLabels.ts';
import { type CardFilter, filterCards } from './cardFilter.ts';
import { createKnownCards } from './knownCards.ts';

interface CardChange {
  what: string;
  ids: number[];
  /** What the cards have in common afterwards; null when they are gone. */
  becomes: Partial<ReviewCard> | null;
  /** Gives the sentence that tells what was done. */
  work: (ids: number[]) => Promise<string>;
  say: (reason: string) => string;
}

function toggled(ids: ReadonlySet<number>, id: number): Set<number> {
  const next = new Set(ids);
  if (!next.delete(id)) next.add(id);
  return next;
}

export function createManagedCards() {
  const [filter, setFilter] = createSignal<CardFilter>({ text: '', course: 'all', collection: 'all' });
  const known = createKnownCards(filter);
  const [selected, setSelected] = createSignal<ReadonlySet<number>>(new Set());
  const [expanded, setExpanded] = createSignal<ReadonlySet<number>>(new Set());
  /** How many cards the question about their deletion names; 0 while it isn't asked. */
  const [deleting, setDeleting] = createSignal(0);
  const [notice, setNotice] = createSignal('');
  const changes = createActions();
  const [failure, setFailure] = createSignal('');
  const inTurn = createQueue();
  let waiting = 0;

  const listed = createMemo(() => filterCards([...known.byId().values()], filter()).map(({ id }) => id));
  const chosen = createMemo(() => listed().filter((id) => selected().has(id)));

  function select(ids: Iterable<number>): void {
    batch(() => {
      setSelected(new Set(ids));
      setDeleting(0);
    });
  }

  async function reload(): Promise<void> {
    await known.reload();
    select([]);
  }

  /**
   * Waits for those before it, however fast the learner presses, and tells a failure until he presses again. What the host
   * has done is shown at once; its own list follows when nothing else waits.
   */
  function change({ what, ids, becomes, work, say }: CardChange): Promise<void> {
    if (waiting++ === 0) {
      setNotice('');
      setFailure('');
    }
    return inTurn(async () => {
      await changes.run(
        what,
        async () => {
          const told = await work(ids);
          batch(() => {
            known.change(ids, becomes);
            setNotice(told);
            const rest = [...selected()].filter((id) => !ids.includes(id));
            if (rest.length < selected().size) select(rest);
          });
        },
        (reason) => setFailure(say(reason)),
      );
      if (--waiting === 0) await known.reload();
    });
  }
  const collectFailed = (reason: string) => reason || '收藏没改成，请再点一次';

  return {
    cards: known.newest,
    byId: known.byId,
    isCut: known.isCut,
    isSearching: known.isSearching,
    filter,
    narrow: (wanted: Partial<CardFilter>) =>
      batch(() => {
        setFilter((before) => ({ ...before, ...wanted }));
        select([]);
      }),
    listed,
    isSelected: (id: number) => selected().has(id),
    /** The selected cards of the list. */
    chosen,
    toggle: (id: number) => select(toggled(selected(), id)),
    toggleAll: () => select(chosen().length === listed().length ? [] : listed()),
    isExpanded: (id: number) => expanded().has(id),
    toggleExpanded: (id: number) => setExpanded(toggled(expanded(), id)),
    deleting,
    askToDelete: () => setDeleting(chosen().length),
    keepChosen: () => setDeleting(0),
    notice,
    say: setNotice,
    busy: () => changes.busy,
    error: () => failure() || known.error(),
    reload,
    refresh: () => inTurn(() => changes.run('load flashcards', reload)),

    collectChosen: (collected: boolean) =>
      change({
        what: 'collect selected flashcards',
        ids: chosen(),
        becomes: { collected: Number(collected) },
        async work(ids) {
          const { changed } = await desktopAPI.review.setCollected(ids, collected);
          if (!collected) {
            return changed > 0
              ? `已退回 ${changed} 张：这些卡不再排复习，卡还留着，考点也算还有卡。`
              : '这一批都已经退出了复习。';
          }
          const cards = ids.flatMap((id) => known.byId().get(id) ?? []);
          const told = changed > 0 ? cards.filter((card) => !card.collected) : cards;
          const resting = told.filter(reviewObstacle).length;
          if (resting > 0) {
            return `${changed > 0 ? `已收藏 ${changed} 张` : '这一批都已经收藏了'}，其中 ${resting} 张标了「不重要」或「无需卡片」，改回来才进复习。`;
          }
          return changed > 0
            ? `已收藏 ${changed} 张：这些卡排进复习，到期就在复习页上来。`
            : '这一批都已经收进复习了。';
        },
        say: collectFailed,
      }),
    toggleCollected: ({ id, collected, ...card }: ReviewCard) =>
      change({
        what: 'collect flashcard',
        ids: [id],
        becomes: { collected: Number(!collected) },
        async work() {
          await desktopAPI.review.setCollected([id], !collected);
          if (collected) return '已退回：这张卡不再排复习，卡还留着，考点也算还有卡。';
          const obstacle = reviewObstacle(card);
          return obstacle
            ? `已收藏。${obstacle}，改回来之后这张卡才进复习。`
            : '已收藏：这张卡排进复习，到期就在复习页上来。';
        },
        say: collectFailed,
      }),
    async setImportance(card: ReviewCard, importance: number): Promise<void> {
      const { id } = card;
      if (importance === card.importance) return;
      await change({
        what: 'set flashcard importance',
        ids: [id],
        becomes: { importance },
        async work() {
          await desktopAPI.review.setImportance([id], importance);
          if (importance === 0) {
            return '已判为不重要：这张卡退出复习队列，出卡与考卷也不会再端出这份内容。';
          }
          const isBack = isOutOfReview(card) && !isOutOfReview({ ...card, importance });
          return `已归入「${IMPORTANCE_LABELS[importance]}」${isBack ? '，这张卡回到复习队列' : '。'}`;
        },
        say: (reason) => reason || '档位没改成，请再点一次',
      });
    },
    async deleteChosen(): Promise<void> {
      await change({
        what: 'delete flashcards',
        ids: chosen(),
        becomes: null,
        async work(ids) {
          const { deleted } = await desktopAPI.review.remove(ids);
          return `已删除 ${deleted} 张闪卡${deleted > 0 ? '，其答疑记录一并清除。' : '。'}`;
        },
        say: () => '删除失败，请重试',
      });
      setDeleting(0);
    },
  };
}

export type ManagedCards = ReturnType<typeof createManagedCards>;
