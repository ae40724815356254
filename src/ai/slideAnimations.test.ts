import { expect, test } from 'vitest';
import { getSlideAnimation } from '../db/slideAnimations.ts';
import { getTasks } from '../db/tasks.ts';
import { deck, startEngine } from './engine.fixture.ts';
import { generateSlideAnimation, validateAnimationResult } from './slideAnimations.ts';

const page = (rest: string) => `<script>__qo_setTime; __qo_duration</script>${rest}`;
const dropped = { ready: false, reason: expect.stringContaining('已经丢弃') };

test.each([
  [
    'a complete page',
    { ready: true, html: ` ${page('<img src="data:x"><a href="#a">')} ` },
    {
      ready: true,
      html: page('<img src="data:x"><a href="#a">'),
    },
  ],
  ['a missing marker', { ready: true, html: '<script>__qo_setTime</script>' }, dropped],
  ['an outside address', { ready: true, html: page("<IMG SRC = 'HTTPS://a.b/c'>") }, dropped],
  ['an address without scheme', { ready: true, html: page('<script src=//a.b></script>') }, dropped],
  ['no page', { ready: true }, dropped],
  ['a refusal', { ready: false, reason: ' 定格就够 ' }, { ready: false, reason: '定格就够' }],
  ['a bare refusal', { ready: false }, { ready: false, reason: expect.stringContaining('不需要动画') }],
])('judges %s', (_, answer, expected) => {
  expect(validateAnimationResult(answer)).toEqual(expected);
});

test('makes an animation as a task, keeps it for its slide, and lets a later refusal replace it', async () => {
  const engine = await startEngine();
  try {
    const provider = engine.provider('ok');
    const node = engine.node({ description: deck({ title: '一' }, { body: '```js\nx\n```' }) });
    const generate = (slideIndex: number) => generateSlideAnimation(node.id, slideIndex, provider);
    expect(getSlideAnimation(node.id, 0)).toBeNull();
    const made = await generate(0);
    expect(made).toMatchObject({ ready: true, html: expect.stringContaining('__qo_duration') });
    expect(getTasks()).toMatchObject([
      {
        task_type: 'slide_animation',
        status: 'completed',
        result: '{"ready":true,"reason":""}',
        mindmap_id: node.mindmap_id,
        input_params: expect.stringContaining('动画制作 · 光反应 第 1/2 页'),
      },
    ]);

    engine.model.answer = () => '抱歉';
    await expect(generate(0)).rejects.toThrow('这次没有拿到动画结果');
    expect(getSlideAnimation(node.id, 0)).toEqual(made);
    engine.model.answer = () => ({ ready: false, reason: '不用' });
    expect(await generate(0)).toEqual({ ready: false, reason: '不用' });
    await expect(generate(1)).rejects.toThrow('这一页还没有分步讲稿');
  } finally {
    await engine.close();
  }
});
