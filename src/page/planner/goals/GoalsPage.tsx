import './goals.css';
import { createSignal, For, Show } from 'solid-js';
import { ErrorLine } from '../../ui/ErrorLine.tsx';
import { today } from '../../ui/today.ts';
import { DayPanel } from './DayPanel.tsx';
import { GoalList } from './GoalList.tsx';
import { MonthCalendar } from './MonthCalendar.tsx';
import { SlotGrid } from './SlotGrid.tsx';
import { createStudyPlan, type StudyPlan } from './studyPlan.ts';

/** In a narrower window the day stands below the calendar. */
const GOALS_NARROW_MAX_WIDTH = 1080;

const isOneColumn = () => window.innerWidth <= GOALS_NARROW_MAX_WIDTH;

/** Will I be done in time? The days of a month with their lessons and reviews, and what they follow from. */
export function GoalsPage() {
  const plan = createStudyPlan();
  const [chosen, choose] = createSignal<string>();
  const selected = () => chosen() ?? today();
  let dayPanel!: HTMLElement;

  const selectDay = (day: string) => {
    choose(day);
    if (isOneColumn()) {
      dayPanel.scrollIntoView({ behavior: 'smooth', block: 'start' });
    }
  };

  return (
    <main class="page goals-page">
      <header>
        <h1>目标</h1>
        <p>
          <For each={subtitle(plan)}>{(fact) => <span>{fact}</span>}</For>
        </p>
      </header>
      <div class="goals-messages">
        <ErrorLine text={plan.error} />
        <Show when={plan.overview.error}>
          <button type="button" class="btn btn-small" onClick={plan.reload}>
            刷新
          </button>
        </Show>
        <Show when={plan.notice()}>
          <p class="ok-line">{plan.notice()}</p>
        </Show>
      </div>
      <div class="goals-columns">
        <MonthCalendar
          plan={plan}
          selected={selected()}
          onSelect={selectDay}
          onToday={() => {
            plan.showMonthOf(today());
            choose(undefined);
          }}
        />
        <div class="goals-side">
          <DayPanel ref={dayPanel} day={selected()} plan={plan} />
          <GoalList plan={plan} />
          <SlotGrid plan={plan} />
        </div>
      </div>
    </main>
  );
}

function subtitle({ overview }: StudyPlan): string[] {
  const shown = overview();
  if (!shown) return [];
  const { goals, slots, summary } = shown;
  if (goals.length === 0) {
    return [`还没有目标：在${isOneColumn() ? '下' : '右'}边选一门课，把它上完就是一个目标`];
  }
  return [
    `${goals.length} 个目标 · `,
    `还剩 ${summary.lessons_left} 节课 · `,
    `每天可投入 ${slots.minutes} 分钟${summary.finish_day ? ' · ' : ''}`,
    summary.finish_day ? `预计 ${summary.finish_day} 全部上完` : '',
  ];
}
