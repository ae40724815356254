import ChevronLeft from 'lucide-solid/icons/chevron-left';
import ChevronRight from 'lucide-solid/icons/chevron-right';
import X from 'lucide-solid/icons/x';
import { createMemo, createSignal, onMount, untrack } from 'solid-js';
import { hasItsDeck } from '../../shared/deck.ts';
import type { NodeMap } from '../../shared/tree.ts';
import { isComposing } from '../ui/composing.ts';
import { IconButton } from '../ui/IconButton.tsx';
import { createNodeSearch } from './search.ts';

/** What was searched for last; it is there again when the bar opens anew. */
export function createSearch(nodes: () => NodeMap) {
  const findNodes = createNodeSearch();
  const [text, setText] = createSignal('');
  const [found, setFound] = createSignal<string>();
  /** Whether every deck can be searched. */
  const complete = createMemo(() => [...nodes().values()].every(hasItsDeck));
  const matches = createMemo(() => {
    const query = text();
    complete();
    return untrack(() => findNodes(nodes(), query));
  });
  /** Stays with the match that was gone to, when the decks bring more of them. */
  const index = () => Math.max(0, matches().indexOf(found() ?? ''));
  return {
    text,
    index,
    matches,
    complete,
    type(next: string): void {
      setText(next);
      setFound(undefined);
    },
    /** Goes to the first match, then on by one, round at both ends; gives the match, or nothing when there is none. */
    step(by: 1 | -1): string | undefined {
      const isAtMatch = matches().includes(found() ?? '');
      const next = isAtMatch || by < 0 ? index() + by : 0;
      setFound(matches().at(next % matches().length));
      return found();
    },
  };
}

interface SearchBarProps {
  search: ReturnType<typeof createSearch>;
  onFound: (nodeId: string) => void;
  onClose: () => void;
}

export function SearchBar(props: SearchBarProps) {
  let input!: HTMLInputElement;
  onMount(() => {
    input.focus();
    input.select();
  });

  const step = (by: 1 | -1) => {
    const found = props.search.step(by);
    if (found !== undefined) props.onFound(found);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (isComposing(event)) return;
    if (event.key === 'Enter') step(1);
    if (event.key === 'Escape') props.onClose();
  };
  const count = () => props.search.matches().length;
  const place = () => (count() > 0 ? `${props.search.index() + 1} / ${count()}` : '0 / 0');

  return (
    <search class="search-bar floating">
      <input
        ref={input}
        class="search-input"
        placeholder="搜索节点..."
        aria-label="搜索节点"
        value={props.search.text()}
        onInput={(event) => props.search.type(event.currentTarget.value)}
        onKeyDown={onKeyDown}
      />
      <span class="search-count">{props.search.complete() ? place() : `${place()}…`}</span>
      <IconButton class="search-nav-btn" label="上一个" disabled={count() === 0} onClick={() => step(-1)}>
        <ChevronLeft size={16} />
      </IconButton>
      <IconButton class="search-nav-btn" label="下一个" disabled={count() === 0} onClick={() => step(1)}>
        <ChevronRight size={16} />
      </IconButton>
      <IconButton class="search-close-btn" label="关闭" onClick={() => props.onClose()}>
        <X size={16} />
      </IconButton>
    </search>
  );
}
