/** Spaced repetition. Only this file imports the scheduler: its package adds methods to every `Date` of the process. */
import { type Card, createEmptyCard, fsrs } from 'ts-fsrs';
import type { Grade, Schedule } from '../shared/records/flashcard.ts';

const NEW = 0;
const LEARNING = 1;
const RELEARNING = 3;
/** After a wrong answer a new card comes back so soon. */
const AGAIN_SECONDS = 60;

/** Without fuzz: the same grades give the same days. */
const scheduler = fsrs();

/** The schedule after a grade. */
export function stepCard(schedule: Schedule, rating: Grade, now: Date): Schedule {
  const { card } = scheduler.next(toFsrsCard(schedule, now), now, rating);
  return {
    state: card.state,
    stability: card.stability,
    difficulty: card.difficulty,
    repetitions: card.reps,
    lapses: card.lapses,
    scheduled_days: card.scheduled_days,
    next_review: unixSeconds(card.due),
    last_review: unixSeconds(now),
  };
}

/** How probably the card is remembered now, from 0 to 1. */
export function cardRetrievability(schedule: Schedule, now: Date): number {
  if (isUntouched(schedule) || !schedule.last_review || wasForgotten(schedule)) return 0;
  const probability = scheduler.get_retrievability(toFsrsCard(schedule, now), now, false);
  return Number.isFinite(probability) ? Math.min(Math.max(probability, 0), 1) : 0;
}

function toFsrsCard(schedule: Schedule, now: Date): Card {
  if (isUntouched(schedule)) return createEmptyCard(now);
  const { next_review, last_review, state, stability, difficulty, repetitions, lapses } = schedule;
  return {
    due: next_review ? new Date(next_review * 1000) : now,
    stability,
    difficulty,
    elapsed_days: 0,
    scheduled_days: schedule.scheduled_days,
    reps: repetitions,
    lapses,
    state,
    // The step of the learning isn't stored. From the last one "good" ends the learning; from the first it never would.
    learning_steps: state === LEARNING ? 1 : 0,
    // Later than now where the clock was ahead: the scheduler would refuse every grade until then.
    last_review: last_review ? new Date(Math.min(last_review * 1000, now.getTime())) : undefined,
  };
}

/** The last answer was wrong. The scheduler counts on what was read then, which is no memory yet. */
export const wasForgotten = ({ state, next_review, last_review }: Schedule) =>
  state === RELEARNING || (state === LEARNING && next_review! - last_review! <= AGAIN_SECONDS);

const isUntouched = ({ state, repetitions }: Schedule) => state === NEW && repetitions === 0;

const unixSeconds = (time: Date) => Math.floor(time.getTime() / 1000);
