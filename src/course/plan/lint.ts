/** Finds what is wrong with the structure of a lesson plan, and says it to the model that wrote it. */
import { limits } from '../../ai/prompts/limits.ts';
import type { LessonPlan, PlanStep } from '../../shared/records/learning.ts';
import { cyclicStepNumbers, orderedPlanSteps } from './order.ts';

export interface PlanIssue {
  /** A plan with a "blocker" is sent back. */
  severity: 'blocker' | 'nit';
  /** 0 = the whole plan. */
  step: number;
  code: string;
  message: string;
}

export function lintLessonPlan(plan: LessonPlan | null): PlanIssue[] {
  if (!plan || plan.steps.length === 0) {
    return [blocker('empty_plan', 0, '教案没有任何步骤，无法排出讲解顺序')];
  }
  const { numbered, issues } = checkNumbers(plan.steps);
  if (numbered.length === 0) return issues;
  const order = orderedPlanSteps(plan);
  const placed = numbered.filter((step) => order.includes(step));
  return [
    ...issues,
    ...numbered.flatMap((step) => checkDependencies(step, numbered)),
    ...checkCycles(plan.steps),
    ...placed.flatMap((step) => checkStep(step, order.indexOf(step))),
    ...checkEarlyTerms(placed, order),
    ...checkMainLine(plan),
  ];
}

export function hasBlockers(issues: readonly PlanIssue[]): boolean {
  return issues.some(({ severity }) => severity === 'blocker');
}

/** The lines of a request to write the plan once more. */
export function formatPlanIssues(issues: readonly PlanIssue[]): string {
  const rank = ({ severity }: PlanIssue) => (severity === 'blocker' ? 0 : 1);
  return issues
    .toSorted((a, b) => rank(a) - rank(b) || a.step - b.step)
    .map(({ severity, step, message }) => {
      const urgency = severity === 'blocker' ? '必须改' : '建议改';
      return `- 【${urgency}】${step > 0 ? `第 ${step} 步：` : '整份教案：'}${message}`;
    })
    .join('\n');
}

function blocker(code: string, step: number, message: string): PlanIssue {
  return { severity: 'blocker', step, code, message };
}

function nit(code: string, step: number, message: string): PlanIssue {
  return { severity: 'nit', step, code, message };
}

function checkNumbers(steps: readonly PlanStep[]): { numbered: PlanStep[]; issues: PlanIssue[] } {
  const numbered: PlanStep[] = [];
  const issues = steps.flatMap((step, index) => {
    const { n } = step;
    if (!Number.isInteger(n) || n < 1) {
      const message = `第 ${index + 1} 条步骤的编号 n 必须是 1 开始的整数，现在是 ${JSON.stringify(n)}`;
      return blocker('invalid_step_n', n, message);
    }
    if (numbered.some((other) => other.n === n)) {
      return blocker('dup_step_n', n, `步骤编号 ${n} 重复出现，编号必须在教案内唯一`);
    }
    numbered.push(step);
    return [];
  });
  return { numbered, issues };
}

function checkDependencies({ n, name, builds_on }: PlanStep, steps: readonly PlanStep[]): PlanIssue[] {
  return builds_on.flatMap((other) => {
    if (other === n) return blocker('self_dep', n, `第 ${n} 步「${name}」依赖自己，把它的铺垫拆成单独一步`);
    if (steps.some((step) => step.n === other)) return [];
    const message = `第 ${n} 步「${name}」的 builds_on 里有不存在的步骤 ${other}，补上那一步或改掉依赖`;
    return blocker('unknown_dep', n, message);
  });
}

function checkCycles(steps: readonly PlanStep[]): PlanIssue[] {
  const numbers = cyclicStepNumbers(steps).join('、');
  if (numbers === '') return [];
  const message = `步骤 ${numbers} 互相依赖成了环，讲解顺序算不出来。把其中一步拆开，或改掉某条 builds_on`;
  return [blocker('cycle', 0, message)];
}

function checkStep({ n, name, question, builds_on, new_terms }: PlanStep, position: number): PlanIssue[] {
  const issues: PlanIssue[] = [];
  const step = `第 ${n} 步「${name}」`;
  if (position > 0 && builds_on.length === 0) {
    const place = `${step}不依赖任何前序步骤，却排在第 ${position + 1} 位`;
    issues.push(blocker('orphan', n, `${place}。它要么该提到最前面，要么漏写了 builds_on`));
  }
  const most = limits.MAX_NEW_TERMS_PER_STEP;
  const terms = new_terms.filter((term) => term.trim() !== '');
  if (terms.length > most) {
    const count = `${step}一次引入了 ${terms.length} 个新名词（${terms.join('、')}），上限 ${most} 个`;
    issues.push(blocker('too_many_new_terms', n, `${count}。把这一步拆成几步`));
  }
  if (question.trim() === '') {
    issues.push(nit('missing_question', n, `${step}没写 question（这一步回答什么问题）`));
  }
  return issues;
}

/** A learner can't follow a word that he hears only later. Single characters stand in too many other words. */
function checkEarlyTerms(steps: readonly PlanStep[], order: readonly PlanStep[]): PlanIssue[] {
  const introducedBy = new Map<string, PlanStep>();
  for (const step of order.filter((each) => steps.includes(each))) {
    for (const term of step.new_terms.map((each) => each.trim())) {
      if (term.length > 1 && !introducedBy.has(term)) introducedBy.set(term, step);
    }
  }
  const terms = [...introducedBy].map(([term, step]) => ({ term, n: step.n, position: order.indexOf(step) }));
  return steps.flatMap((step) => {
    const position = order.indexOf(step);
    const known = terms.filter((each) => each.position <= position).map(({ term }) => term);
    return terms.flatMap(({ term, n, position: introduced }) => {
      if (introduced <= position) return [];
      const field = (['question', 'pitfall'] as const).find((name) => usesTerm(step[name], term, known));
      if (!field) return [];
      const use = `第 ${step.n} 步的${field}用了「${term}」，但「${term}」要到第 ${n} 步才定义`;
      return blocker('undefined_term', step.n, `${use}。把定义提前，或把这里的用法挪到那一步之后`);
    });
  });
}

/** A longer word that the learner knows already may hold the term. */
function usesTerm(text: string, term: string, known: readonly string[]): boolean {
  const longer = known.filter((word) => word.includes(term));
  return longer.reduce((rest, word) => rest.replaceAll(word, '\n'), text).includes(term);
}

function checkMainLine({ steps, diagram, spine }: LessonPlan): PlanIssue[] {
  const issues: PlanIssue[] = [];
  if (steps.length >= limits.DIAGRAM_MIN_STEPS && diagram.trim() === '') {
    const message = `这一课有 ${steps.length} 步，必须给一张骨架图（diagram）：一整条有方向的链，后面每一步都回到这一行主线`;
    issues.push(blocker('no_diagram', 0, message));
  }
  if (spine.trim() === '') issues.push(nit('no_spine', 0, '教案缺 spine：整课复用的那一行主线'));
  return issues;
}
