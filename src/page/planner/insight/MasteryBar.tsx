import { For } from 'solid-js';
import type { MasteryState } from '../../../shared/records/flashcard.ts';
import type { NodeInsight } from '../../../shared/records/insight.ts';
import { MASTERY_TEXTS } from '../../ui/cardLabels.ts';
import { countHeld } from './labels.ts';

const STATES = Object.keys(MASTERY_TEXTS) as MasteryState[];

/** The map at a glance: how much of it is held how well. */
export function MasteryBar(props: { points: readonly NodeInsight[] }) {
  const count = (state: MasteryState) => countHeld(props.points, state);
  const states = () => STATES.filter((state) => count(state) > 0);
  return (
    <div class="mastery">
      <div class="mastery-bar" aria-hidden="true">
        <For each={states()}>
          {(state) => <span data-level={state} style={{ 'flex-grow': count(state) }} />}
        </For>
      </div>
      <ul>
        <For each={states()}>
          {(state) => (
            <li data-level={state}>
              {MASTERY_TEXTS[state]} {count(state)}
            </li>
          )}
        </For>
      </ul>
    </div>
  );
}
