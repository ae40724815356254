import type { LessonPlan, PlanStep } from '../../shared/records/learning.ts';
import { fencedDiagram } from './diagram.ts';
import { orderedPlanSteps } from './order.ts';

/** The plan as a tutor reads it. */
export function renderLessonPlan(plan: LessonPlan | null): string {
  if (!plan) return '（这一课还没有教案）';
  return [
    plan.goal && `本课目标：${plan.goal}`,
    plan.spine && `主线：${plan.spine}`,
    plan.example && `全课的例子：${plan.example}`,
    plan.diagram && `骨架图：\n${fencedDiagram(plan.diagram)}`,
    '讲解步骤（顺序已按依赖排定，不要改动先后）：',
    ...orderedPlanSteps(plan).map((step, index) => renderStep(step, `${index + 1}/${plan.steps.length}`)),
    plan.exit_question && `这一课的落点问题：${plan.exit_question}`,
  ]
    .filter(Boolean)
    .join('\n');
}

function renderStep(step: PlanStep, place: string): string {
  const { n, name, question, builds_on, new_terms, formulas, pitfall, check } = step;
  const basis = builds_on.length > 0 ? `依赖第 ${builds_on.join('/')} 步` : '起点';
  return [
    `第 ${place} 步（n=${n}，${basis}）：${name}`,
    `回答：${question || '（未写）'}`,
    new_terms.length > 0 ? `新名词：${new_terms.join('、')}` : '不引入新名词',
    formulas.length > 0 && `规范式：${formulas.join('；')}`,
    pitfall && `易混辨析：${pitfall}`,
    check && `讲完检验：${check}`,
  ]
    .filter(Boolean)
    .join('\n  ');
}
