import { createEffect, Index, on } from 'solid-js';
import { firstClick } from '../../ui/firstClick.ts';
import type { DeckDraft } from './deckDraft.ts';

/** The pages as tabs: one stop of the Tab key, with the arrow keys to go from page to page. */
export function DeckTabs(props: { draft: DeckDraft; onAdd: () => void }) {
  const { pages, selected, select } = props.draft;
  let list!: HTMLDivElement;
  createEffect(
    on(
      selected,
      (index) => list.querySelectorAll('[role=tab]')[index]?.scrollIntoView({ block: 'nearest' }),
      { defer: true },
    ),
  );

  function onKeyDown(event: KeyboardEvent & { currentTarget: HTMLElement }): void {
    const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    const next = selected() + (by ?? 0);
    if (!by || !pages()[next]) return;
    event.preventDefault();
    select(next);
    event.currentTarget.querySelectorAll<HTMLElement>('[role=tab]')[next]?.focus();
  }

  return (
    <div class="deck-tabs">
      <div ref={list} class="deck-tab-list" role="tablist" onKeyDown={onKeyDown}>
        <Index each={pages()}>
          {(page, index) => (
            <button
              type="button"
              role="tab"
              class="deck-tab"
              classList={{ 'deck-tab-active': index === selected() }}
              aria-selected={index === selected()}
              tabIndex={index === selected() ? 0 : -1}
              onClick={() => select(index)}
            >
              <span class="deck-tab-index">{index + 1}</span>
              <span class="deck-tab-title">{page().slide.title || '未命名页'}</span>
            </button>
          )}
        </Index>
      </div>
      <button type="button" class="deck-tab deck-tab-add" onClick={() => props.onAdd()}>
        + 新页
      </button>
    </div>
  );
}

export function DeckToolbar(props: { draft: DeckDraft }) {
  const { pages, selected, move, remove, deleteArmed } = props.draft;
  return (
    <div class="deck-toolbar">
      <button
        type="button"
        class="btn btn-small deck-tool"
        disabled={selected() === 0}
        onClick={() => move(-1)}
      >
        ← 前移
      </button>
      <button
        type="button"
        class="btn btn-small deck-tool"
        disabled={selected() === pages().length - 1}
        onClick={() => move(1)}
      >
        后移 →
      </button>
      <span class="deck-toolbar-spacer" />
      <button
        type="button"
        class="btn btn-small btn-danger deck-tool deck-tool-danger"
        onClick={firstClick(remove)}
      >
        {deleteArmed() ? '确认删除本页' : '删除本页'}
      </button>
    </div>
  );
}
