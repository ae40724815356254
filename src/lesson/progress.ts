/**
 * How far a class has come in its lesson plan. Steps are counted by their place in the teaching order, from 0; the
 * messages tell to which step they belong, and which of them has finished it.
 */
import type { PlanStep, SessionMessage } from '../shared/records/learning.ts';

export function isStepDone(messages: readonly SessionMessage[], step: number): boolean {
  return finishedSteps(messages).has(step);
}

function finishedSteps(messages: readonly SessionMessage[]): Set<number> {
  return new Set(
    messages.flatMap(({ step, stepDone, stepsKnown = [] }) =>
      stepDone && step !== undefined ? [step, ...stepsKnown] : [],
    ),
  );
}

/** A step before the current one counts as done too, unless the class has talked about it and not finished it. */
export function doneSteps(messages: readonly SessionMessage[], currentStep: number): Set<number> {
  const mentioned = new Set(messages.map(({ step }) => step));
  const done = finishedSteps(messages);
  for (let step = 0; step < currentStep; step++) if (!mentioned.has(step)) done.add(step);
  return done;
}

/** The steps that can be taught now: all that they rest on and that comes before them is done. */
export function readySteps(steps: readonly PlanStep[], done: ReadonlySet<number>): number[] {
  return steps.flatMap(({ builds_on }, index) => {
    const earlier = builds_on.map((n) => placeOf(steps, n)).filter((place) => place >= 0 && place < index);
    return !done.has(index) && earlier.every((place) => done.has(place)) ? index : [];
  });
}

/** The number of steps when all are done. */
export function nextReadyStep(steps: readonly PlanStep[], done: ReadonlySet<number>): number {
  return readySteps(steps, done)[0] ?? steps.length;
}

/** What a step rests on and the learner has been taught. */
export function taughtDependencies(
  steps: readonly PlanStep[],
  step: number,
  done: ReadonlySet<number>,
): PlanStep[] {
  const places = steps[step]?.builds_on.map((n) => placeOf(steps, n)) ?? [];
  return places.filter((place) => done.has(place)).flatMap((place) => steps[place] ?? []);
}

const placeOf = (steps: readonly PlanStep[], n: number) => steps.findIndex((step) => step.n === n);
