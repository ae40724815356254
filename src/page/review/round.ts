/** What is due, one after the other. A round stays as it was loaded, whatever falls due meanwhile. */
import { batch, createEffect, createMemo, createSignal, on } from 'solid-js';
import { latest } from '../ui/latest.ts';

interface RoundOptions<Item> {
  read: () => Promise<readonly Item[]>;
  /** How many there are to read by now. */
  due: () => number | undefined;
  /** What the learner is told when that fails. */
  failure: string;
  /** The round has begun anew. */
  onStart: () => void;
}

export function createRound<Item>({ read, due, failure, onStart }: RoundOptions<Item>) {
  const [items, setItems] = createSignal<readonly Item[]>([]);
  const [index, setIndex] = createSignal(0);
  const [loading, setLoading] = createSignal(false);
  const [error, setError] = createSignal('');
  const loads = latest();

  async function load(): Promise<void> {
    const isWanted = loads.begin();
    setLoading(true);
    setError('');
    try {
      const found = await read();
      if (!isWanted()) return;
      batch(() => {
        setItems(found);
        setIndex(0);
        onStart();
      });
    } catch (cause) {
      console.error('Failed to load what is due:', cause);
      if (isWanted()) setError(failure);
    }
    if (isWanted()) setLoading(false);
  }

  // Who waits for the next one sees it come.
  createEffect(
    on(due, (count) => count && items().length === 0 && !loading() && void load(), { defer: true }),
  );

  /** The learner stays where he is, or sees the one behind it. */
  function drop(isOver: (item: Item) => boolean): void {
    const before = items().slice(0, index());
    batch(() => {
      setIndex(before.filter((item) => !isOver(item)).length);
      setItems(items().filter((item) => !isOver(item)));
    });
  }

  return {
    items,
    setItems,
    drop,
    index,
    /** None once the round is finished. */
    current: createMemo(() => items()[index()]),
    moveTo: (next: number) => setIndex(Math.max(0, Math.min(next, items().length))),
    loading,
    error,
    load,
  };
}
