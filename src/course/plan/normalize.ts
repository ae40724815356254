/** Makes a lesson plan of whatever a model has answered. */
import { isRecord } from '../../shared/looseValues.ts';
import type { LessonPlan, PlanStep } from '../../shared/records/learning.ts';

export function normalizeLessonPlan(raw: unknown): LessonPlan {
  const plan = isRecord(raw) ? raw : {};
  const example = toText(plan.example);
  return {
    goal: toText(plan.goal),
    spine: toText(plan.spine),
    ...(example && { example }),
    diagram: toText(plan.diagram),
    steps: renumberDuplicateSteps(normalizePlanSteps(plan.steps)),
    exit_question: toText(plan.exit_question),
    reordered_from_source: toStringList(plan.reordered_from_source),
  };
}

function normalizePlanSteps(raw: unknown): PlanStep[] {
  return toList(raw).flatMap((step, index) => {
    if (!isRecord(step)) return [];
    const n = Number.isInteger(step.n) ? (step.n as number) : index + 1;
    return {
      n,
      name: toText(step.name ?? `步骤${n}`),
      question: toText(step.question),
      builds_on: toIntegerList(step.builds_on).filter((number) => number !== n),
      new_terms: toStringList(step.new_terms),
      formulas: toStringList(step.formulas),
      pitfall: toText(step.pitfall),
      check: toText(step.check),
    };
  });
}

/** The first step of a number keeps it, and whatever depends on that number still means this step. */
function renumberDuplicateSteps(steps: PlanStep[]): PlanStep[] {
  const taken = new Set<number>();
  let highest = 1;
  return steps.map((step) => {
    const n = taken.has(step.n) ? highest + 1 : step.n;
    taken.add(n);
    highest = Math.max(highest, n);
    return { ...step, n };
  });
}

function toList(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

function toStringList(value: unknown): string[] {
  return toList(value).map(toText).filter(Boolean);
}

function toIntegerList(value: unknown): number[] {
  return toList(value).map(Number).filter(Number.isInteger);
}

/** Numbers count as text, an object has none. */
function toText(value: unknown): string {
  return value == null || isRecord(value) ? '' : String(value).trim();
}
