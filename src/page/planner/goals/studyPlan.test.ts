import { createRoot } from 'solid-js';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { watchMidnight } from '../../ui/today.ts';
import { createStudyPlan, type StudyPlan } from './studyPlan.ts';

type Month = { year: number; month: number };

/** Calls that wait for their answer, oldest first. */
let months: { asked: Month; answer: () => void }[];
let saves: { cells: number[]; answer: () => void }[];
let plan: StudyPlan;
let leave: () => void;

const turn = () => new Promise((resolve) => setTimeout(resolve));

beforeEach(() => {
  months = [];
  saves = [];
  vi.setSystemTime(new Date(2020, 11, 30, 12));
  vi.stubGlobal('desktopAPI', {
    onScheduleChanged: () => () => {},
    onReviewChanged: () => () => {},
    schedule: {
      overview: (asked: Month) =>
        new Promise((resolve) => {
          const answer = () =>
            resolve({ goals: [], slots: { cells: [] }, weeks: [], summary: { review_cards: asked.month } });
          months.push({ asked, answer });
        }),
    },
    goal: {
      courses: async () => [],
      setSlots: (cells: number[]) =>
        new Promise((resolve) => saves.push({ cells, answer: () => resolve(true) })),
    },
  });
  createRoot((dispose) => {
    leave = dispose;
    plan = createStudyPlan();
  });
});
afterEach(() => {
  leave();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

it('shows the month of its title, whichever answer comes last', async () => {
  plan.moveMonth(1);
  plan.moveMonth(1);
  expect(plan.month()).toBe('2021-02');
  expect(months.map(({ asked }) => asked)).toEqual([
    { year: 2020, month: 12 },
    { year: 2021, month: 1 },
    { year: 2021, month: 2 },
  ]);
  for (const index of [2, 1, 0]) months[index]!.answer();
  await turn();
  expect(plan.monthSummary()).toEqual({ review_cards: 2 });
  plan.moveMonth(-1);
  expect(plan.monthSummary()).toBeUndefined();
});

it('begins another day at midnight', () => {
  vi.useFakeTimers({ now: new Date(2020, 11, 30, 23, 59, 50) });
  const stop = createRoot((dispose) => {
    watchMidnight();
    return dispose;
  });
  vi.advanceTimersByTime(60_000);
  stop();
  expect(months).toHaveLength(2);
});

it('keeps every click on a half hour, however slow the way to the host is', async () => {
  expect(plan.busy).toBe(true);
  months[0]!.answer();
  await turn();
  expect(plan.busy).toBe(false);
  for (const cell of [16, 17, 40]) void plan.saveSlots([...plan.slots(), cell]);
  expect(plan.slots()).toEqual([16, 17, 40]);
  saves[0]!.answer();
  await turn();
  months.at(-1)!.answer();
  await turn();
  expect(saves.map(({ cells }) => cells)).toEqual([[16], [16, 17, 40]]);
  expect(plan.slots()).toEqual([16, 17, 40]);
});
