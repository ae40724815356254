/**
 * The teaching order of a plan. The model only says on which steps each one rests; of all steps that could come next, the
 * one with the smallest number does.
 */
import type { LessonPlan, PlanStep } from '../../shared/records/learning.ts';

/** Without the steps that depend on each other in a circle, and those that rest on them: nothing could come first. */
export function orderedPlanSteps(plan: LessonPlan | null): PlanStep[] {
  const steps = plan?.steps ?? [];
  const byNumber = new Map(steps.map((step) => [step.n, step]));
  return orderStepNumbers(steps).map((n) => byNumber.get(n)!);
}

/** The steps that have no place in the order, ascending. */
export function cyclicStepNumbers(steps: readonly PlanStep[]): number[] {
  const placed = new Set(orderStepNumbers(steps));
  return ascending(steps.map(({ n }) => n)).filter((n) => !placed.has(n));
}

/** Lets every step have a place: of those without one, the first no longer waits for the others. */
export function breakCircles(steps: PlanStep[]): PlanStep[] {
  const without = cyclicStepNumbers(steps);
  if (without.length === 0) return steps;
  const free = (step: PlanStep) =>
    step.n === without[0] ? { ...step, builds_on: step.builds_on.filter((n) => !without.includes(n)) } : step;
  return breakCircles(steps.map(free));
}

function orderStepNumbers(steps: readonly PlanStep[]): number[] {
  const waiting = new Map(steps.map(({ n, builds_on }) => [n, new Set(builds_on)]));
  for (const [n, needed] of waiting) {
    for (const other of needed) if (other === n || !waiting.has(other)) needed.delete(other);
  }
  const order: number[] = [];
  const numbers = ascending([...waiting.keys()]);
  for (;;) {
    const next = numbers.find((n) => waiting.get(n)?.size === 0);
    if (next === undefined) return order;
    order.push(next);
    waiting.delete(next);
    for (const needed of waiting.values()) needed.delete(next);
  }
}

function ascending(numbers: number[]): number[] {
  return numbers.sort((a, b) => a - b);
}
