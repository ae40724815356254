import { For } from 'solid-js';
import {
  describeStudySlots,
  formatClock,
  STUDY_SLOT_COUNT,
  STUDY_SLOT_MINUTES,
} from '../../../shared/studySlots.ts';
import { keepInPlace } from './keepInPlace.ts';
import type { StudyPlan } from './studyPlan.ts';

const ALL_CELLS = Array.from({ length: STUDY_SLOT_COUNT }, (_, cell) => cell);
const HOURS = ALL_CELLS.slice(0, STUDY_SLOT_COUNT / 2);

/** The half hours that are free on every day. */
export function SlotGrid(props: { plan: StudyPlan }) {
  const isOn = (cell: number) => props.plan.slots().includes(cell);
  const toggle = (cell: number) =>
    props.plan.saveSlots(ALL_CELLS.filter((each) => (each === cell ? !isOn(each) : isOn(each))));

  return (
    <section class="goals-panel sheet">
      <h2>每天可投入的时间段</h2>
      <p>一格半小时，点中就是你每天都能用来上课的时候。{describeSlots(props.plan.slots())}</p>
      <div class="goals-slots">
        <For each={HOURS}>
          {(hour) => (
            <div>
              <span>{formatClock(hour * 60)}</span>
              <For each={[hour * 2, hour * 2 + 1]}>
                {(cell) => (
                  <button
                    type="button"
                    classList={{ on: isOn(cell) }}
                    aria-pressed={isOn(cell)}
                    title={slotText(cell)}
                    aria-label={slotText(cell)}
                    disabled={props.plan.busy}
                    onClick={({ currentTarget }) => keepInPlace(currentTarget, () => toggle(cell))}
                  />
                )}
              </For>
            </div>
          )}
        </For>
      </div>
      <div class="goals-slot-actions">
        <button
          type="button"
          class="btn btn-small"
          disabled={props.plan.busy}
          onClick={() => props.plan.saveSlots(ALL_CELLS)}
        >
          全天都算上
        </button>
        <button
          type="button"
          class="btn btn-small"
          disabled={props.plan.busy}
          onClick={() => props.plan.saveSlots([])}
        >
          都清掉
        </button>
      </div>
    </section>
  );
}

const slotText = (cell: number) => rangeText(cell * STUDY_SLOT_MINUTES, (cell + 1) * STUDY_SLOT_MINUTES);
const rangeText = (start: number, end: number) => `${formatClock(start)}-${formatClock(end)}`;

function describeSlots(cells: readonly number[]): string {
  const { ranges, minutes } = describeStudySlots(cells);
  if (minutes === 0) return '';
  return ` 现在每天 ${minutes} 分钟 · ${ranges.map(({ start, end }) => rangeText(start, end)).join(' · ')}`;
}
