import Check from 'lucide-solid/icons/check';
import ChevronDown from 'lucide-solid/icons/chevron-down';
import ChevronUp from 'lucide-solid/icons/chevron-up';
import { createEffect, createSignal, For, onCleanup, onMount, Show } from 'solid-js';
import type { PreclassBranch } from '../../shared/records/learning.ts';
import { usePhone } from '../ui/narrowScreen.ts';

/** Kept free under the tallest chip of a folded row. */
const ROW_GAP = 6;

interface StepChipsProps {
  labels: readonly string[];
  selected: number;
  done: ReadonlySet<number>;
  onChoose: (step: number) => void;
  /** What the AI learner does in each step. */
  branches: readonly PreclassBranch[];
  onStopBranch: (step: number) => void;
}

/** The steps of a lesson, of which the conversation shows one. Many of them fold into a single row. */
export function StepChips(props: StepChipsProps) {
  let row!: HTMLOListElement;
  /** A phone has more need of the room. */
  const [folded, setFolded] = createSignal(usePhone()());
  const [firstRow, setFirstRow] = createSignal({ height: 0, isAll: true });

  const measure = () => {
    const chips = [...row.children] as HTMLElement[];
    const top = chips[0]?.offsetTop ?? 0;
    const first = chips.filter((chip) => chip.offsetTop === top);
    const height = Math.max(0, ...first.map((chip) => chip.offsetHeight)) + ROW_GAP;
    setFirstRow({ height, isAll: first.length === chips.length });
  };
  onMount(() => {
    const observer = new ResizeObserver(measure);
    observer.observe(row);
    onCleanup(() => observer.disconnect());
  });
  createEffect(() => {
    props.labels.length;
    measure();
  });
  // The row that stays is the one with the step that is shown.
  createEffect(() => {
    const chip = row.children[props.selected] as HTMLElement | undefined;
    row.scrollTop = folded() && firstRow() ? (chip?.offsetTop ?? 0) : 0;
  });

  return (
    <div class="class-steps">
      <ol ref={row} style={{ 'max-height': folded() ? `${firstRow().height}px` : undefined }}>
        <For each={props.labels}>
          {(label, index) => {
            const branch = () => props.branches.findLast(({ step }) => step === index());
            return (
              <li
                classList={{ active: index() === props.selected, done: props.done.has(index()) }}
                title={[label, branch()?.message].filter(Boolean).join('\n')}
              >
                <button
                  type="button"
                  aria-current={index() === props.selected ? 'step' : undefined}
                  onClick={() => props.onChoose(index())}
                >
                  <Show when={props.done.has(index())} fallback={<span>{index() + 1}</span>}>
                    <Check size={13} />
                  </Show>
                  <span>{label}</span>
                </button>
                <Show when={branch()?.state === 'running'}>
                  <button
                    type="button"
                    title="只停这一段，别的段还在上"
                    onClick={() => props.onStopBranch(index())}
                  >
                    停止
                  </button>
                </Show>
              </li>
            );
          }}
        </For>
      </ol>
      <Show when={!firstRow().isAll}>
        <button
          type="button"
          class="icon-btn"
          title={folded() ? '展开全部段落 Tab' : '收成一行'}
          aria-label={folded() ? '展开段落 Tab' : '收折段落 Tab'}
          onClick={() => setFolded(!folded())}
        >
          <Show when={folded()} fallback={<ChevronUp size={15} />}>
            <ChevronDown size={15} />
          </Show>
        </button>
      </Show>
    </div>
  );
}
