import { expect, it } from 'vitest';
import { lessonPlan, planStep } from './plan.fixture.ts';
import { renderLessonPlan } from './render.ts';

it('gives the steps in the order in which they are taught', () => {
  const first = planStep(3, [], {
    new_terms: ['类囊体', '光反应'],
    formulas: ['2H2O → O2'],
    check: '在哪里？',
  });
  const plan = lessonPlan([planStep(1, [3], { question: '', pitfall: '不是呼吸' }), first]);
  expect(renderLessonPlan({ ...plan, example: '一片叶子', exit_question: '没有光会怎样？' })).toBe(`\
本课目标：说得出水从哪里来
主线：光 → 糖
全课的例子：一片叶子
骨架图：
光 → 水 → 糖
讲解步骤（顺序已按依赖排定，不要改动先后）：
第 1/2 步（n=3，起点）：概念3
  回答：问题3
  新名词：类囊体、光反应
  规范式：2H2O → O2
  讲完检验：在哪里？
第 2/2 步（n=1，依赖第 3 步）：概念1
  回答：（未写）
  不引入新名词
  易混辨析：不是呼吸
这一课的落点问题：没有光会怎样？`);
  expect(renderLessonPlan(null)).toBe('（这一课还没有教案）');
});
