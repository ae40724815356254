import { afterEach, expect, it } from 'vitest';
import { describeStudySlots } from '../../shared/studySlots.ts';
import type { GoalLesson } from './dayPlan.ts';
import { planGoalSchedule } from './plan.ts';
import { createReviewLoads } from './reviewLoad.ts';

const zone = process.env.TZ;
afterEach(() => {
  if (zone === undefined) delete process.env.TZ;
  else process.env.TZ = zone;
});

const course = (course_id: number, count: number, minutes = 45): GoalLesson[] =>
  Array.from({ length: count }, (_, order_index) => ({
    id: course_id * 100 + order_index,
    course_id,
    course_name: '课程',
    order_index,
    title: '',
    minutes,
  }));

interface Scene {
  at?: string;
  cells?: number[];
  goals: GoalLesson[][];
  /** So many lessons of each goal are over. */
  taken?: number[];
  attended?: GoalLesson[];
  /** The local time at which so many cards are due. */
  cards?: [time: string, count: number];
}

const NINE_TO_TEN = [18, 19];

/** What each day holds, in one line. */
function plan({
  at = '2026-03-10T07:00',
  cells = NINE_TO_TEN,
  goals,
  taken = [],
  attended = [],
  cards,
}: Scene) {
  const now = new Date(at);
  const times = cards ? new Array(cards[1]).fill(new Date(cards[0]).getTime() / 1000) : [];
  const { days, finishDays } = planGoalSchedule({
    now,
    ranges: describeStudySlots(cells).ranges,
    goals: goals.map((lessons, index) => ({ lessons, left: lessons.slice(taken[index]) })),
    attendedToday: attended,
    reviewLoadOf: createReviewLoads(times, at.slice(0, 10)),
  });
  const lines = Array.from(days, ([day, { review, lessons }]) => {
    const blocks = lessons.map(
      ({ lesson_id, start, end, done }) => `${lesson_id}${done ? ' done' : ''} ${start}-${end}`,
    );
    return [day.slice(5), ...(review ? [`review ${review.start}-${review.end}`] : []), ...blocks].join(', ');
  });
  return { lines, finishDays };
}

it('gives a long review the start of its day, and lets a short one be done at any time', () => {
  const goals = [course(1, 2)];
  expect(plan({ goals, cards: ['2026-03-11T12:00', 200] }).lines).toEqual([
    '03-10, 100 09:00-09:45',
    '03-11, review 09:00-09:50, 101 09:50-10:35',
  ]);
  expect(plan({ goals, cards: ['2026-03-11T12:00', 120] }).lines[1]).toBe('03-11, 101 09:00-09:45');
});

it('serves the goal first that takes longest, and tells the day of each', () => {
  const { lines, finishDays } = plan({ goals: [course(1, 1), [], course(2, 2)] });
  expect(lines).toEqual(['03-10, 200 09:00-09:45', '03-11, 201 09:00-09:45', '03-12, 100 09:00-09:45']);
  expect(finishDays).toEqual(['2026-03-12', null, '2026-03-11']);
});

it('tells the same last days after a lesson, and on every morning', () => {
  const told = (scene: Scene) => plan(scene).finishDays;
  const two = { goals: [course(1, 4), course(2, 3)] };
  expect(told(two)).toEqual(['2026-03-13', '2026-03-16']);
  expect(told({ ...two, at: '2026-03-12T07:00', taken: [2, 0] })).toEqual(told(two));

  // Its time is the evening, also when it was taken in the morning.
  const [lessons, cells] = [course(1, 3), [18, 40, 41]];
  const attended = lessons.slice(0, 1);
  expect(told({ goals: [lessons], cells, taken: [1], attended })).toEqual(told({ goals: [lessons], cells }));
});

it.each<[string, Scene, string[]]>([
  [
    'fills a range with what fits, from either goal',
    { goals: [course(1, 2, 60), course(2, 1, 20)], cells: [18, 19, 20, 40, 41] },
    ['03-10, 100 09:00-10:00, 200 20:00-20:20', '03-11, 101 09:00-10:00'],
  ],
  [
    'moves a lesson on that fits nowhere',
    { goals: [course(1, 2, 90)] },
    ['03-10, 100 09:00-10:30', '03-11, 101 09:00-10:30'],
  ],
  [
    'also into the last minutes of today',
    { at: '2026-03-10T09:50', goals: [course(1, 1)] },
    ['03-10, 100 09:50-10:35'],
  ],
  [
    'begins tomorrow when today is over',
    { at: '2026-03-10T10:00', goals: [course(1, 1)] },
    ['03-11, 100 09:00-09:45'],
  ],
  [
    'goes on after what was attended today',
    { goals: [course(1, 1)], attended: course(3, 1), cells: [18, 19, 20, 21] },
    ['03-10, 300 done 09:00-09:45, 100 10:00-10:45'],
  ],
  [
    'asks for no second lesson where none fits any more',
    { goals: [course(1, 1)], attended: course(3, 1), cells: [18, 19, 40] },
    ['03-10, 300 done 09:00-09:45', '03-11, 100 09:00-09:45'],
  ],
  ['names hours after midnight on', { goals: [course(1, 1, 100)], cells: [47] }, ['03-10, 100 23:30-25:10']],
  ['plans nothing without time', { goals: [course(1, 1)], cells: [] }, []],
])('%s', (_, scene, lines) => {
  expect(plan(scene).lines).toEqual(lines);
});

it.each([
  ['Africa/Cairo', '2026-04-23'],
  ['Europe/Berlin', '2026-10-24'],
])('has every day once where one is shorter or longer: %s', (place, start) => {
  process.env.TZ = place;
  const { lines } = plan({ at: `${start}T07:00`, goals: [course(1, 5)], cards: [`${start}T00:30`, 1] });
  const day = Number(start.slice(-2));
  expect(lines.map((line) => Number(line.slice(3, 5)))).toEqual([0, 1, 2, 3, 4].map((later) => day + later));
});

it('counts each card on its day, and today all that is overdue', () => {
  const at = (text: string) => new Date(text).getTime() / 1000;
  const times = [null, at('2026-03-01T08:00'), at('2026-03-11T00:00'), at('2026-03-10T23:59')];
  const loadOf = createReviewLoads(times, '2026-03-10');
  const cards = ['09', '10', '11', '12'].map((day) => loadOf(`2026-03-${day}`).cards);
  expect(cards).toEqual([0, 3, 1, 0]);
});
