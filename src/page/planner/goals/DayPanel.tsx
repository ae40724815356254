import { For, type JSX, Show } from 'solid-js';
import type { CalendarDay, LessonBlock } from '../../../shared/records/studyPlan.ts';
import { today } from '../../ui/today.ts';
import { courseColor, relativeDayLabel, startOf } from './dayTexts.ts';
import type { StudyPlan } from './studyPlan.ts';

/** What one day holds, from the first minute to the last. */
export function DayPanel(props: { ref: HTMLElement; day: string; plan: StudyPlan }) {
  return (
    <section ref={props.ref} class="goals-panel sheet">
      <Show
        when={props.plan.days().get(props.day)}
        fallback={<p>{props.plan.overview() && '点一天，看那天的安排。'}</p>}
      >
        {(day) => (
          <>
            <h2>
              {day().day} · {relativeDayLabel(day().day, today())}
            </h2>
            <Show
              when={day().lessons.length > 0 || day().review_slot}
              fallback={<FreeDay plan={props.plan} />}
            >
              <p>
                <Show when={startOf(day())}>{(start) => `${start()} 起 · `}</Show>
                上课 {day().minutes_used} 分钟 · 课间歇 {day().rest_minutes} 分钟
              </p>
            </Show>
            <DaySchedule day={day()} plan={props.plan} />
          </>
        )}
      </Show>
    </section>
  );
}

function FreeDay(props: { plan: StudyPlan }) {
  return (
    <p>
      这天没有排课。
      <Show when={props.plan.overview()?.slots.minutes === 0}>
        先在下面「每天可投入的时间段」里勾出几个半小时格。
      </Show>
    </p>
  );
}

function DaySchedule(props: { day: CalendarDay; plan: StudyPlan }) {
  const lessons = (done: boolean) => (
    <For each={props.day.lessons.filter((lesson) => lesson.done === done)}>
      {(lesson) => (
        <>
          <Lesson lesson={lesson} color={courseColor(props.plan, lesson.course_id)} />
          <Show when={lesson.rest_after > 0}>
            <Entry class="rest" times={['歇']}>
              课间休息 {lesson.rest_after} 分钟
            </Entry>
          </Show>
        </>
      )}
    </For>
  );
  return (
    <ol class="goals-schedule">
      {lessons(true)}
      <Show when={props.day.review_slot}>
        {(review) => (
          <Entry class="review" times={[review().start, review().end]}>
            <strong>先复习 {review().cards} 张到期闪卡</strong>
            <small>约 {review().minutes} 分钟 · 清完再上课</small>
          </Entry>
        )}
      </Show>
      {lessons(false)}
      <Show when={props.day.review.cards > 0 && !props.day.review_slot}>
        <Entry class="review" times={['随到随做']}>
          <strong>复习 {props.day.review.cards} 张到期闪卡</strong>
          <small>约 {props.day.review.minutes} 分钟 · 到复习页清掉</small>
        </Entry>
      </Show>
    </ol>
  );
}

/** Nobody knows at what time of the day an attended one was: its hours are the plan's. */
function Lesson(props: { lesson: LessonBlock; color: string }) {
  return (
    <Entry
      class={props.lesson.done ? 'done' : ''}
      color={props.color}
      times={props.lesson.done ? ['已上完'] : [props.lesson.start, props.lesson.end]}
    >
      <strong>{props.lesson.lesson_title}</strong>
      <small>
        {props.lesson.course_name} ·{' '}
        <span>
          第 {props.lesson.order_index + 1} 节 · {props.lesson.minutes} 分钟
        </span>
      </small>
    </Entry>
  );
}

interface EntryProps {
  class?: string;
  color?: string;
  times: string[];
  children: JSX.Element;
}

function Entry(props: EntryProps) {
  return (
    <li class={props.class} style={{ '--course': props.color }}>
      <span class="goals-times">
        <For each={props.times}>{(time) => <span>{time}</span>}</For>
      </span>
      <div>{props.children}</div>
    </li>
  );
}
