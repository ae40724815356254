import { For } from 'solid-js';
import type { MasteryState } from '../../../shared/records/flashcard.ts';
import type { NodeInsight } from '../../../shared/records/insight.ts';
import { countHeld } from './labels.ts';

const SEGMENTS: [MasteryState, string][] = [
  ['strong', '都还记得'],
  ['growing', '记得七成上下'],
  ['weak', '忘得比较多'],
  ['unpracticed', '卡还没练过'],
  ['muted', '卡都没排进复习'],
  ['uncarded', '还没有卡'],
];

/** The map at a glance: how much of it is held how well. */
export function MasteryBar(props: { points: readonly NodeInsight[] }) {
  const count = (state: MasteryState) => countHeld(props.points, state);
  const segments = () => SEGMENTS.filter(([state]) => count(state) > 0);
  return (
    <div class="mastery">
      <div class="mastery-bar" aria-hidden="true">
        <For each={segments()}>
          {([state]) => <span data-level={state} style={{ 'flex-grow': count(state) }} />}
        </For>
      </div>
      <ul>
        <For each={segments()}>
          {([state, label]) => (
            <li data-level={state}>
              {label} {count(state)}
            </li>
          )}
        </For>
      </ul>
    </div>
  );
}
