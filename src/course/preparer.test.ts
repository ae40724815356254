import { afterEach, beforeEach, expect, it } from 'vitest';
import { textsOf } from '../../fakes/modelProvider.ts';
import { type Engine, startEngine } from '../ai/engine.fixture.ts';
import { orderLessons, saveLessonPlan, setLessonTexts } from '../db/course/lessons.ts';
import { insertSession, markAttended, updateSession } from '../db/sessions.ts';
import { getTasks } from '../db/tasks.ts';
import type { Lesson, PlanStep } from '../shared/records/learning.ts';
import { addLesson, courseWithTexts } from './course.fixture.ts';
import { lessonPlan, planStep } from './plan/plan.fixture.ts';
import { prepare } from './preparer.ts';

let engine: Engine;
let lesson: Lesson;
beforeEach(async () => {
  engine = await startEngine();
  engine.provider('ok');
  const { courseId, segments } = courseWithTexts(['光反应', '暗反应', '呼吸']);
  const [light, dark, breath] = segments.map((segment_id) => ({ segment_id }));
  lesson = addLesson(courseId, [
    light!,
    { ...dark, role: 'part', range_hint: '3.1 和 3.2' },
    { segment_id: 99 },
    { ...breath, role: 'context' },
  ]);
});
afterEach(() => engine.close());

const circle = [planStep(1, [2]), planStep(2, [1]), planStep(3, [2])];
const taughtInTurn = [planStep(1), planStep(2, [1]), planStep(3, [2])];
const answerWith = (...plans: PlanStep[][]) => {
  const answers = [...plans];
  engine.model.answer = () => lessonPlan(answers.shift()!);
};
const sentMessages = () =>
  engine.model.requests.map(({ body }) => body.messages.filter(({ role }) => role !== 'system'));

it('asks once for a plan of all that the textbook says, whoever waits for it', async () => {
  answerWith([planStep(1), planStep(2, [1])]);
  const [first, second] = await Promise.all([prepare(lesson.id), prepare(lesson.id)]);
  expect(first).toMatchObject({ plan_status: 'ready', plan_error: '', plan_rounds: 1 });
  expect(first!.lesson_plan!.steps).toHaveLength(2);
  expect([second, await prepare(lesson.id)]).toEqual([first, first]);
  expect(sentMessages()).toEqual([
    [
      {
        role: 'user',
        content: `【本课原文】
【原文片段：光反应】
光反应的原文

【原文片段：暗反应】（只讲指定范围）
本课只用到其中：3.1 和 3.2
暗反应的原文

【原文片段：呼吸】（铺垫材料，不展开讲）
呼吸的原文`,
      },
    ],
  ]);
});

it('tells the planner what the lesson is for, and what the learner knows from those that he takes before', async () => {
  const { course_id, segment_refs } = lesson;
  const skipped = addLesson(course_id, segment_refs, { title: '跳过的课' });
  const left = addLesson(course_id, segment_refs, { title: '上了一半的课' });
  orderLessons([skipped.id, left.id, lesson.id]);
  saveLessonPlan(left.id, lessonPlan([1, 2].map((n) => planStep(n, [], { new_terms: [`术语${n}`] }))));
  const place = { current_segment_id: null, mindmap_id: null, agent_id: null };
  const { id: classId } = insertSession({ course_id, current_lesson_id: left.id, ...place });
  updateSession(classId, { current_step_index: 1 });
  markAttended(classId);
  const steps = [planStep(1, [], { new_terms: ['类囊体', '光反应'] })];
  saveLessonPlan(lesson.id, { ...lessonPlan(steps), example: '一片水草' });
  addLesson(course_id, segment_refs, { title: '还没备的课' });
  const next = addLesson(course_id, segment_refs, { title: '暗反应', goal: '说得出糖从哪里来' });
  addLesson(course_id, segment_refs, { title: '以后的课' });
  answerWith([planStep(1)]);
  await prepare(next.id, lesson.id);
  expect(textsOf(engine.model.requests[0]!).map(({ content }) => content)).toContain(`\
【这节课】暗反应
目标：说得出糖从哪里来

【先前的课】（冒号后面是那一课教的术语）
- 上了一半的课：术语1
- 水从哪里来：类囊体、光反应
- 还没备的课

上一课的例子：一片水草`);
});

it('sends a plan with faults back once, notes what is then still wrong, and has every step taught', async () => {
  answerWith(circle, circle);
  const message = '步骤 1、2、3 互相依赖成了环，讲解顺序算不出来。把其中一步拆开，或改掉某条 builds_on';
  expect(await prepare(lesson.id)).toMatchObject({
    plan_status: 'ready',
    plan_error: `仍有未修掉的问题：${message}`,
    lesson_plan: { steps: taughtInTurn },
  });
  const [, rewrite, ...more] = sentMessages();
  expect(more).toEqual([]);
  expect(rewrite!.slice(1)).toEqual([
    { role: 'assistant', content: JSON.stringify(lessonPlan(circle)) },
    {
      role: 'user',
      content: `【修订要求】上一版教案被系统查出这些问题，逐条改掉：\n- 【必须改】整份教案：${message}`,
    },
  ]);
});

it.each([
  ['fails', () => ''],
  ['has no steps', () => ({ goal: '说得出' })],
])('keeps a plan with faults when the next one %s', async (_, second) => {
  engine.model.answer = () => (engine.model.requests.length === 1 ? lessonPlan(circle) : second());
  expect(await prepare(lesson.id)).toMatchObject({
    plan_status: 'ready',
    plan_error: expect.stringContaining('互相依赖'),
    lesson_plan: { steps: taughtInTurn },
  });
  expect(engine.model.requests.length).toBeGreaterThan(1);
});

it.each([
  ['a refusal in prose', () => '抱歉，我不能备课。', '学习 · 备课教案返回空结果'],
  ['a plan without steps', () => ({ goal: '说得出' }), '教案没有步骤'],
])('%s is no plan; the next call tries again', async (_, answer, plan_error) => {
  engine.model.answer = answer;
  expect(await prepare(lesson.id)).toMatchObject({ plan_status: 'failed', plan_error, lesson_plan: null });
  answerWith([planStep(1)]);
  expect(await prepare(lesson.id)).toMatchObject({ plan_status: 'ready', plan_error: '' });
});

it('plans again when the text of the lesson is replaced meanwhile', async () => {
  const [, ...others] = lesson.segment_refs;
  engine.model.answer = () => {
    setLessonTexts(lesson.id, others);
    return lessonPlan([planStep(1)]);
  };
  expect(await prepare(lesson.id)).toMatchObject({ plan_status: 'ready' });
  const told = sentMessages().map((messages) => JSON.stringify(messages).includes('光反应的原文'));
  expect(told).toEqual([true, false]);
});

it('asks nobody about a lesson without a text', async () => {
  const empty = addLesson(lesson.course_id, [{ segment_id: 99 }]);
  expect(await prepare(empty.id)).toMatchObject({
    plan_status: 'failed',
    plan_error: '这一课没有原文，备不了课',
  });
  expect(await prepare(99)).toBeNull();
  expect(getTasks()).toEqual([]);
});
