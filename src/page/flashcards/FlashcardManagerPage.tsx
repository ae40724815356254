import './flashcards.css';
import Layers from 'lucide-solid/icons/layers';
import RefreshCw from 'lucide-solid/icons/refresh-cw';
import Search from 'lucide-solid/icons/search';
import Sparkles from 'lucide-solid/icons/sparkles';
import { createEffect, createMemo, createSignal, For, Show } from 'solid-js';
import { ConfirmQuestion } from '../ui/ConfirmInline.tsx';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import { CardRows } from './CardRows.tsx';
import { type CollectionChoice, type CourseChoice, courseChoices } from './cardFilter.ts';
import { MapFillBar } from './MapFillBar.tsx';
import { createManagedCards, type ManagedCards } from './managedCards.ts';

const COLLECTIONS: readonly (readonly [CollectionChoice, string])[] = [
  ['all', '全部卡片'],
  ['uncollected', '只看未收藏'],
  ['collected', '只看已收藏'],
];

/** Every flashcard: to be found, taken into review or out of it, and written by the AI. */
export function FlashcardManagerPage() {
  const all = createManagedCards();
  const [fillShown, setFillShown] = createSignal(false);
  const [filling, setFilling] = createSignal(false);

  return (
    <main class="page flashcards-page">
      <header class="flashcards-head">
        <div>
          <h1>闪卡管理</h1>
          <Summary of={all} />
        </div>
        <button type="button" class="btn" disabled={filling()} onClick={() => setFillShown(!fillShown())}>
          <Sparkles size={16} />
          生成闪卡
        </button>
        <button type="button" class="btn" disabled={all.busy() || all.cards.loading} onClick={all.refresh}>
          <RefreshCw size={16} />
          刷新
        </button>
      </header>
      <Show when={fillShown()}>
        <MapFillBar cards={all} onRunning={setFilling} />
      </Show>
      <Toolbar of={all} />
      <BulkBar of={all} />
      <Show when={all.cards()}>
        <Show
          when={all.listed().length > 0}
          fallback={
            <p class="empty-state">
              <Layers size={32} />
              {emptyText(all)}
            </p>
          }
        >
          <CardRows of={all} />
        </Show>
      </Show>
    </main>
  );
}

function Summary(props: { of: ManagedCards }) {
  const { cards, isCut, listed } = props.of;
  const uncollected = () => cards()!.filter(({ collected }) => !collected).length;
  return (
    <p>
      <Show when={cards()} fallback="加载闪卡中…">
        {isCut() ? '最新' : '共'} {cards()!.length} 张闪卡，当前列出 {listed().length} 张 ·
        勾选后可批量收藏或删除
        <Show when={!isCut() && uncollected() > 0}> · 未收藏 {uncollected()} 张</Show>
      </Show>
    </p>
  );
}

function Toolbar(props: { of: ManagedCards }) {
  const { cards, filter, narrow } = props.of;
  const courses = createMemo(() => courseChoices(cards() ?? []));
  const chooseCourse = (value: string) => narrow({ course: (Number(value) || value) as CourseChoice });
  return (
    <div class="flashcards-tools">
      <label class="search-field">
        <Search size={16} />
        <input
          class="form-input"
          placeholder="搜索题干 / 解析 / 课程"
          value={filter().text}
          onInput={(event) => narrow({ text: event.currentTarget.value })}
        />
      </label>
      <select
        class="form-input"
        aria-label="课程"
        onChange={(event) => chooseCourse(event.currentTarget.value)}
      >
        <option value="all">全部课程</option>
        <For each={courses()}>
          {([choice, label]) => (
            <option value={choice} selected={choice === filter().course}>
              {label}
            </option>
          )}
        </For>
      </select>
      <select
        class="form-input"
        title="按收藏状态筛：收进来的才排复习"
        value={filter().collection}
        onChange={(event) => narrow({ collection: event.currentTarget.value as CollectionChoice })}
      >
        <For each={COLLECTIONS}>{([choice, label]) => <option value={choice}>{label}</option>}</For>
      </select>
    </div>
  );
}

/** What can be done with all selected cards at once. */
function BulkBar(props: { of: ManagedCards }) {
  const { listed, chosen, busy, deleting } = props.of;
  let all!: HTMLInputElement;
  const isAll = () => listed().length > 0 && chosen().length === listed().length;
  createEffect(() => {
    all.indeterminate = chosen().length > 0 && !isAll();
  });
  return (
    <div class="flashcards-bulk">
      <label title="全选/取消全选当前列表">
        <input
          ref={all}
          type="checkbox"
          checked={isAll()}
          disabled={listed().length === 0}
          onChange={props.of.toggleAll}
        />
        全选
      </label>
      <Show when={chosen().length > 0} fallback={<span>未选择闪卡</span>}>
        <span>已选 {chosen().length} 张</span>
        <Show
          when={deleting()}
          fallback={
            <>
              <button
                type="button"
                class="btn btn-small"
                disabled={busy()}
                onClick={() => props.of.collectChosen(true)}
              >
                收藏所选
              </button>
              <button
                type="button"
                class="btn btn-small"
                disabled={busy()}
                onClick={() => props.of.collectChosen(false)}
              >
                取消收藏所选
              </button>
              <button
                type="button"
                class="btn btn-small btn-danger"
                disabled={busy()}
                onClick={props.of.askToDelete}
              >
                删除所选
              </button>
            </>
          }
        >
          <ConfirmQuestion
            question="删除后不可恢复（含该卡答疑记录）"
            confirm={`确认删除 ${deleting()} 张`}
            working="删除中…"
            class="btn-small"
            onConfirm={props.of.deleteChosen}
            onClose={props.of.keepChosen}
          />
        </Show>
      </Show>
      <Show when={props.of.error()} fallback={<output class="ok-line">{props.of.notice()}</output>}>
        <ErrorLine text={props.of.error()} />
      </Show>
    </div>
  );
}

function emptyText({ cards, filter, isSearching }: ManagedCards): string {
  if (isSearching()) return '正在更早的闪卡里找…';
  if (cards()!.length === 0) {
    return '还没有闪卡。上课答完随堂测验会生成，也可以点上面的「生成闪卡」选一张导图来出；出好的卡点「收藏」才排进复习。';
  }
  const { text, course, collection } = filter();
  if (text.trim() || course !== 'all') return '没有匹配的闪卡，换个关键词或选择「全部课程」。';
  return collection === 'uncollected'
    ? '没有未收藏的闪卡——都收进复习了。那一格换成「全部卡片」就看全部。'
    : '还没有已收藏的闪卡：那一格换成「只看未收藏」把等着收的捞出来，点「收藏所选」成批收进来。';
}
