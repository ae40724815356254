/** The learner's goals with the calendar of one month, and what he changes of them. */
import { createEffect, createMemo, createSignal, on } from 'solid-js';
import { formatDayKey } from '../../../shared/days.ts';
import type { GoalSummary } from '../../../shared/records/studyPlan.ts';
import { createActions } from '../../ui/actions.ts';
import { createHostData } from '../../ui/hostData.ts';
import { today } from '../../ui/today.ts';

/** A month as YYYY-MM. */
const monthOf = (day: string) => day.slice(0, 7);

export function createStudyPlan() {
  /** Undefined for that of today, with which the calendar goes on. */
  const [turnedTo, turnTo] = createSignal<string>();
  const month = createMemo(() => turnedTo() ?? monthOf(today()));
  const showMonthOf = (day: string) => turnTo(monthOf(day) === monthOf(today()) ? undefined : monthOf(day));
  const overview = createHostData('schedule calendar', readMonth, {
    of: month,
    keepsLast: true,
    on: [desktopAPI.onScheduleChanged, desktopAPI.onReviewChanged],
    say: () => '日历读不到了，点刷新重试',
  });
  createEffect(on(today, overview.reload, { defer: true }));
  const courses = createHostData('goal courses', () => desktopAPI.goal.courses(), {
    on: [desktopAPI.onScheduleChanged],
  });
  const reload = () => Promise.all([overview.reload(), courses.reload()]);

  const changes = createActions();
  const [notice, setNotice] = createSignal('');
  const change = (what: string, work: () => Promise<unknown>, done: string) =>
    changes.run(what, async () => {
      setNotice('');
      await work();
      setNotice(done);
      await reload();
    });

  const savingSlots = createActions();
  /** What was clicked, until the host has it. */
  const [clickedSlots, setClickedSlots] = createSignal<number[]>();
  /** Clicks are faster than the way to the host and back: the last state goes along when an answer is there. */
  async function saveSlots(cells: number[]): Promise<void> {
    setClickedSlots(cells);
    setNotice('');
    await savingSlots.run('save study slots', async () => {
      try {
        for (let saved: number[] | undefined; saved !== clickedSlots(); ) {
          saved = clickedSlots();
          await desktopAPI.goal.setSlots(saved!);
          await overview.reload();
        }
      } finally {
        setClickedSlots(undefined);
      }
    });
  }

  return {
    overview,
    courses,
    month,
    days: createMemo(
      () =>
        new Map(
          overview()
            ?.weeks.flat()
            .map((day) => [day.day, day]),
        ),
    ),
    /** Counts of the month that is shown; undefined while another one is still there. */
    monthSummary: () => (overview()?.of === month() ? overview()!.summary : undefined),
    reload,
    moveMonth(by: number): void {
      const [year, shown] = month().split('-').map(Number);
      showMonthOf(formatDayKey(new Date(year!, shown! - 1 + by, 1)));
    },
    showMonthOf,

    /** Also until the calendar is there: a click on a half hour would replace those that nobody has seen yet. */
    get busy() {
      return changes.busy || !overview();
    },
    get error() {
      return changes.error || savingSlots.error || overview.error;
    },
    notice,
    addGoal: (courseId: number | null) =>
      change(
        'add study goal',
        async () => {
          if (courseId === null) throw new Error('先从下拉里选一门课，这个目标就是把它上完');
          await desktopAPI.goal.create(courseId);
        },
        overview()?.slots.minutes === 0
          ? '目标定好了。勾出每天可投入的时间段，日历上才看得到预计哪天结课'
          : '这门课上完之前都会排在每天的时段里，日历上能看到预计哪天结课',
      ),
    removeGoal: (goal: GoalSummary) =>
      change(
        'remove study goal',
        () => desktopAPI.goal.remove(goal.id),
        `${goal.course_name} 从目标里撤掉了，日历上不再给它留时段`,
      ),
    slots: () => clickedSlots() ?? overview()?.slots.cells ?? [],
    saveSlots,
  };
}

export type StudyPlan = ReturnType<typeof createStudyPlan>;

async function readMonth(of: string) {
  const [year, month] = of.split('-').map(Number);
  return { of, ...(await desktopAPI.schedule.overview({ year, month })) };
}
