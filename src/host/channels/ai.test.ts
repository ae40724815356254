import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Engine, startEngine } from '../../ai/engine.fixture.ts';
import { getTaskById, getTasks } from '../../db/tasks.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import type { Task } from '../../shared/records/task.ts';
import { aiHandlers } from './ai.ts';

let engine: Engine;
beforeEach(async () => {
  engine = await startEngine();
});
afterEach(() => engine.close());

test('a task is answered while it still runs, by the provider named or else the default one', async () => {
  const start = (provider_id?: number) =>
    aiHandlers['ai:startTask']({ task_type: 'generate', prompt: '光合作用', provider_id }) as Task;
  expect(() => start()).toThrow('No AI provider configured');
  const named = engine.provider('ok');
  engine.provider('fenced');
  expect(() => start(99)).toThrow('No AI provider configured');

  const tasks = [start(named.id), start()];
  expect(tasks.map((task) => task.status)).toEqual(['pending', 'pending']);
  await eventually(() =>
    expect(tasks.map((task) => getTaskById(task.id)!.status)).toEqual(['completed', 'completed']),
  );
  expect(engine.model.requests.map((request) => request.body.model).sort()).toEqual(['fenced', 'ok']);
});

test('an article becomes slides, without a task', async () => {
  const compose = aiHandlers['ai:deckFromArticle'];
  await expect(compose({ article: ' \n' })).rejects.toThrow('请先粘贴文章内容');
  await expect(compose({ article: '文章' })).rejects.toThrow('未配置默认 AI Provider，请先在设置中配置');
  engine.provider('ok');
  expect(await compose({ nodeTitle: '水', article: '水会结冰。冰浮在水上。\n\n海水是咸的。' })).toMatchObject(
    [
      { title: '水会结冰', steps: [{ say: '水会结冰。', light: ['水会结冰'] }, { say: '冰浮在水上。' }] },
      { title: '海水是咸的' },
    ],
  );
  engine.model.answer = () => aiHandlers['ai:stopDeckFromArticle']('1') ?? new Promise(() => {});
  await expect(compose({ id: '1', article: '文章' })).rejects.toThrow('stopped');
  engine.model.answer = () => '{"slides": []}';
  await expect(compose({ article: '文章' })).rejects.toThrow('文章很长时建议分成几段分别生成');
  expect(getTasks()).toEqual([]);
});

test('an animation needs a slide named by numbers', async () => {
  const slide = { nodeId: 1, slideIndex: '0' as never };
  await expect(aiHandlers['ai:generateSlideAnimation'](slide)).rejects.toThrow('不知道该做哪一页的动画');
  expect(aiHandlers['ai:getSlideAnimation'](slide)).toBeNull();
});
