/** All flashcards, which of them are listed and selected, and what the learner does with them. */
import { batch, createMemo, createSignal } from 'solid-js';
import type { ReviewCard } from '../../shared/records/flashcard.ts';
import { createActions } from '../ui/actions.ts';
import { IMPORTANCE_LABELS } from '../ui/cardLabels.ts';
import { createHostData } from '../ui/hostData.ts';
import { type CardFilter, filterCards } from './cardFilter.ts';

interface CardChange {
  what: string;
  ids: readonly number[];
  /** What the cards have in common afterwards; null when they are gone. */
  becomes: Partial<ReviewCard> | null;
  /** Gives the sentence that tells what was done. */
  work: () => Promise<string>;
  say: (reason: string) => string;
}

function toggled(ids: ReadonlySet<number>, id: number): Set<number> {
  const next = new Set(ids);
  if (!next.delete(id)) next.add(id);
  return next;
}

export function createManagedCards() {
  const cards = createHostData('flashcards', () => desktopAPI.review.listAll(), {
    say: () => '加载闪卡列表失败，请点击刷新重试',
  });
  const [filter, setFilter] = createSignal<CardFilter>({ text: '', course: 'all', collection: 'all' });
  const [selected, setSelected] = createSignal<ReadonlySet<number>>(new Set());
  const [expanded, setExpanded] = createSignal<ReadonlySet<number>>(new Set());
  /** How many cards the question about their deletion names; 0 while it isn't asked. */
  const [deleting, setDeleting] = createSignal(0);
  const [notice, setNotice] = createSignal('');
  const changes = createActions();

  const byId = createMemo(() => new Map(cards()?.map((card) => [card.id, card])));
  const listed = createMemo(() => filterCards(cards() ?? [], filter()).map(({ id }) => id));
  const chosen = createMemo(() => listed().filter((id) => selected().has(id)));

  function select(ids: Iterable<number>): void {
    batch(() => {
      setSelected(new Set(ids));
      setDeleting(0);
    });
  }

  async function reload(): Promise<void> {
    await cards.reload();
    select([]);
  }

  /** Shows at once what the host has done; its own list follows. */
  function change({ what, ids, becomes, work, say }: CardChange): Promise<boolean> {
    if (!changes.busy) setNotice('');
    return changes.run(
      what,
      async () => {
        const told = await work();
        const changed = new Set(ids);
        batch(() => {
          cards.change((all) =>
            all.flatMap((card) => (changed.has(card.id) ? (becomes ? { ...card, ...becomes } : []) : card)),
          );
          setNotice(told);
          select([]);
        });
        void cards.reload();
      },
      say,
    );
  }
  const collectFailed = (reason: string) => reason || '收藏没改成，请再点一次';

  return {
    cards,
    byId,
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
    error: () => changes.error || cards.error,
    reload,
    refresh: () => changes.run('load flashcards', reload),

    collectChosen: (collected: boolean) =>
      change({
        what: 'collect selected flashcards',
        ids: chosen(),
        becomes: { collected: Number(collected) },
        async work() {
          const { changed } = await desktopAPI.review.setCollected(chosen(), collected);
          if (changed === 0) return collected ? '这一批都已经收进复习了。' : '这一批都已经退出了复习。';
          return collected
            ? `已收藏 ${changed} 张：这些卡排进复习，到期就在复习页上来。`
            : `已退回 ${changed} 张：这些卡不再排复习，卡还留着，考点也算还有卡。`;
        },
        say: collectFailed,
      }),
    toggleCollected: ({ id, collected }: ReviewCard) =>
      change({
        what: 'collect flashcard',
        ids: [id],
        becomes: { collected: Number(!collected) },
        async work() {
          await desktopAPI.review.setCollected([id], !collected);
          return collected
            ? '已退回：这张卡不再排复习，卡还留着，考点也算还有卡。'
            : '已收藏：这张卡排进复习，到期就在复习页上来。';
        },
        say: collectFailed,
      }),
    async setImportance({ id, importance: before }: ReviewCard, importance: number): Promise<void> {
      if (importance === before) return;
      await change({
        what: 'set flashcard importance',
        ids: [id],
        becomes: { importance },
        async work() {
          await desktopAPI.review.setImportance([id], importance);
          if (importance === 0) {
            return '已判为不重要：这张卡退出复习队列，出卡与考卷也不会再端出这份内容。';
          }
          return `已归入「${IMPORTANCE_LABELS[importance]}」${before === 0 ? '，这张卡回到复习队列' : '。'}`;
        },
        say: (reason) => reason || '档位没改成，请再点一次',
      });
    },
    async deleteChosen(): Promise<void> {
      await change({
        what: 'delete flashcards',
        ids: chosen(),
        becomes: null,
        async work() {
          const { deleted } = await desktopAPI.review.delete(chosen());
          return `已删除 ${deleted} 张闪卡${deleted > 0 ? '，其答疑记录一并清除。' : '。'}`;
        },
        say: () => '删除失败，请重试',
      });
      setDeleting(0);
    },
  };
}

export type ManagedCards = ReturnType<typeof createManagedCards>;
