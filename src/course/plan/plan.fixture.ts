import type { LessonPlan, PlanStep } from '../../shared/records/learning.ts';

/** A step without a fault, to be given one. */
export function planStep(n: number, builds_on: number[] = [], more: Partial<PlanStep> = {}): PlanStep {
  return {
    n,
    name: `概念${n}`,
    question: `问题${n}`,
    builds_on,
    new_terms: [],
    formulas: [],
    pitfall: '',
    check: '',
    ...more,
  };
}

export function lessonPlan(steps: PlanStep[], more: Partial<LessonPlan> = {}): LessonPlan {
  return {
    goal: '说得出水从哪里来',
    spine: '光 → 糖',
    diagram: '光 → 水 → 糖',
    steps,
    exit_question: '',
    reordered_from_source: [],
    ...more,
  };
}
