import ChevronLeft from 'lucide-solid/icons/chevron-left';
import ChevronRight from 'lucide-solid/icons/chevron-right';
import { For, Show } from 'solid-js';
import { monthGrid } from '../../../shared/days.ts';
import type { CalendarDay } from '../../../shared/records/studyPlan.ts';
import { IconButton } from '../../ui/IconButton.tsx';
import { WEEKDAY_NAMES } from '../../ui/text.ts';
import { today } from '../../ui/today.ts';
import { courseColor, startOf } from './dayTexts.ts';
import type { StudyPlan } from './studyPlan.ts';

const LESSONS_SHOWN = 3;

interface MonthCalendarProps {
  plan: StudyPlan;
  selected: string;
  onSelect: (day: string) => void;
  onToday: () => void;
}

/** The days stand there at once; their lessons come with the host's answer. */
export function MonthCalendar(props: MonthCalendarProps) {
  const yearAndMonth = () => props.plan.month().split('-').map(Number) as [number, number];

  return (
    <section class="goals-calendar sheet">
      <header class="goals-month">
        <IconButton label="上一月" onClick={() => props.plan.moveMonth(-1)}>
          <ChevronLeft size={18} />
        </IconButton>
        <h2>
          {yearAndMonth()[0]} 年 {yearAndMonth()[1]} 月
        </h2>
        <IconButton label="下一月" onClick={() => props.plan.moveMonth(1)}>
          <ChevronRight size={18} />
        </IconButton>
        <Show when={props.plan.monthSummary()}>
          {(summary) => (
            <p>
              <Show when={summary().lessons_done > 0}>
                <span>本月上了 {summary().lessons_done} 节</span>
              </Show>
              <Show when={summary().review_cards > 0}>
                <span>本月到期复习 {summary().review_cards} 张</span>
              </Show>
            </p>
          )}
        </Show>
        <button type="button" class="btn btn-small" disabled={props.plan.busy} onClick={props.onToday}>
          回到今天
        </button>
      </header>
      <div class="goals-weekdays" aria-hidden="true">
        <For each={WEEKDAY_NAMES}>{(name) => <span>{name}</span>}</For>
      </div>
      <div class="goals-days">
        <For each={monthGrid(...yearAndMonth()).flat()}>
          {(day) => (
            <button
              type="button"
              class="goals-day"
              classList={{
                outside: !day.startsWith(props.plan.month()),
                today: day === today(),
                selected: day === props.selected,
              }}
              aria-pressed={day === props.selected}
              onClick={() => props.onSelect(day)}
            >
              <span class="goals-date">{Number(day.slice(-2))}</span>
              <Show when={props.plan.days().get(day)}>
                {(planned) => <DayContent day={planned()} plan={props.plan} />}
              </Show>
            </button>
          )}
        </For>
      </div>
    </section>
  );
}

function DayContent(props: { day: CalendarDay; plan: StudyPlan }) {
  const hidden = () => props.day.lessons.length - LESSONS_SHOWN;
  return (
    <>
      <Show when={props.day.review.cards > 0}>
        <span class="goals-due">{props.day.review.cards} 张待复习</span>
      </Show>
      <span class="goals-lessons">
        <For each={props.day.lessons.slice(0, LESSONS_SHOWN)}>
          {(lesson) => (
            <span
              class="goals-lesson"
              classList={{ done: lesson.done }}
              style={{ '--course': courseColor(props.plan, lesson.course_id) }}
              title={lesson.course_name}
            >
              {lesson.lesson_title}
            </span>
          )}
        </For>
        <Show when={hidden() > 0}>
          <span class="goals-more">还有 {hidden()} 节</span>
        </Show>
      </span>
      <Show when={startOf(props.day)}>
        {(start) => (
          <span class="goals-start">
            {start()} 起 · {props.day.lessons.length > 0 ? `${props.day.lessons.length} 节` : '先清卡'}
          </span>
        )}
      </Show>
    </>
  );
}
