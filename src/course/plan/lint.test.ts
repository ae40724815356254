import { describe, expect, it } from 'vitest';
import { formatPlanIssues, hasBlockers, lintLessonPlan } from './lint.ts';
import { orderedPlanSteps } from './order.ts';
import { lessonPlan, planStep as step } from './plan.fixture.ts';

describe('the structure of a plan', () => {
  it.each([
    ['a diamond', [step(1), step(2, [1]), step(3, [1]), step(4, [2, 3])], [1, 2, 3, 4], []],
    ['a late start', [step(1), step(5), step(2, [1])], [1, 2, 5], ['orphan 5']],
    ['a circle', [step(1), step(2, [3]), step(3, [2]), step(4, [2])], [1], ['cycle 0']],
    ['a missing step', [step(1), step(2, [9])], [1, 2], ['unknown_dep 2']],
    ['a step 0', [step(0), step(1, [0])], [0, 1], ['invalid_step_n 0', 'unknown_dep 1']],
    ['nothing', [], [], ['empty_plan 0']],
  ])('%s', (_, steps, order, issues) => {
    const plan = lessonPlan(steps);
    expect(orderedPlanSteps(plan).map(({ n }) => n)).toEqual(order);
    expect(lintLessonPlan(plan).map((issue) => `${issue.code} ${issue.step}`)).toEqual(issues);
  });
});

describe('terms', () => {
  const steps = (second: Parameters<typeof step>[2]) => [
    step(1, [], { new_terms: ['电势能'] }),
    step(2, [1], second),
    step(3, [2], { new_terms: ['电势', '光'] }),
  ];
  const codes = (second: Parameters<typeof step>[2]) =>
    lintLessonPlan(lessonPlan(steps(second))).map(({ code }) => code);

  it.each([
    ['in a question', { question: '电势怎么算？', pitfall: '电势' }, ['undefined_term']],
    ['only in the check, which comes after the step', { check: '电势怎么算？' }, []],
    ['inside a longer word that is known', { question: '电势能怎么算？' }, []],
    ['beside that word', { question: '电势能和电势哪里不同？' }, ['undefined_term']],
    ['of one character', { question: '光从哪里来？' }, []],
  ])('an unknown one %s', (_, second, expected) => {
    expect(codes(second)).toEqual(expected);
  });

  it('are at most two in a step', () => {
    expect(codes({ new_terms: ['甲', ' ', '乙'] })).toEqual([]);
    expect(codes({ new_terms: ['甲', '乙', '丙'] })).toEqual(['too_many_new_terms']);
  });
});

it('tells the model first what it must mend', () => {
  const steps = [step(1, [], { question: '' }), step(2, [1]), step(3, [4]), step(4, [3, 7])];
  const issues = lintLessonPlan(lessonPlan(steps, { diagram: ' ', spine: '' }));
  expect(formatPlanIssues(issues)).toBe(
    [
      '- 【必须改】整份教案：步骤 3、4 互相依赖成了环，讲解顺序算不出来。把其中一步拆开，或改掉某条 builds_on',
      '- 【必须改】整份教案：这一课有 4 步，必须给一张骨架图（diagram）：一整条有方向的链，后面每一步都回到这一行主线',
      '- 【必须改】第 4 步：第 4 步「概念4」的 builds_on 里有不存在的步骤 7，补上那一步或改掉依赖',
      '- 【建议改】整份教案：教案缺 spine：整课复用的那一行主线',
      '- 【建议改】第 1 步：第 1 步「概念1」没写 question（这一步回答什么问题）',
    ].join('\n'),
  );
  expect(hasBlockers(issues)).toBe(true);
  expect(hasBlockers(lintLessonPlan(lessonPlan([step(1)], { diagram: '', spine: '' })))).toBe(false);
});
