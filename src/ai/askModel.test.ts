import { afterEach, beforeEach, expect, it } from 'vitest';
import { textsOf } from '../../fakes/modelProvider.ts';
import { createAgent } from '../db/agents.ts';
import { getLogById, getLogsByTaskId } from '../db/callLog.ts';
import { writeSetting } from '../db/settings.ts';
import { getTasks } from '../db/tasks.ts';
import { askModel } from './askModel.ts';
import { type Engine, startEngine } from './engine.fixture.ts';
import { learningSpec } from './prompts/learning/learningSpec.ts';

let engine: Engine;
beforeEach(async () => {
  engine = await startEngine();
  engine.provider('ok');
});
afterEach(() => engine.close());

const coach = learningSpec(
  'test_coach',
  '<!-- persona | persona | 角色 | | editableBy: agent -->\n你是教练。\n\n<!-- rules | task-rules | 规则 -->\n只问一句。\n',
  {
    title: '教练',
    callSites: [],
    schema: {
      type: 'object',
      properties: {
        question: { type: 'string' },
        points: { type: 'array', items: { type: 'object', properties: { id: { type: 'number' } } } },
      },
      required: ['question'],
    },
    payload: '要点',
    language: true,
  },
);
const question = { title: '主动回想 · 引导', spec: coach, emptyMessage: '引导返回空结果' };

it('asks in the agent’s persona and the learner’s language, as a task', async () => {
  writeSetting('learning_language', 'en');
  const pirate = createAgent({ name: '海盗', persona: '你是 {{user}} 的船长。', voice: '' });
  engine.model.answer = () => ({ question: '为什么？', points: [{ id: 1, more: 2 }, 'x'], extra: 1 });

  const answer = await askModel({ ...question, payload: { turn: 2 }, agentId: pirate.id });

  expect(answer.reply).toEqual({ question: '为什么？', points: [{ id: 1 }] });
  const [rules, , user] = textsOf(engine.model.requests[0]!);
  expect(rules!.content).toMatch(/^你是 \{\{user\}\} 的船长。\n\n只问一句。\n\nLanguage requirement: /);
  expect(user!.content).toBe('{"turn":2}');
  expect(getTasks()).toMatchObject([{ task_type: 'learning', status: 'completed' }]);
  expect(getLogById(answer.logId!)).toMatchObject({ task_id: getTasks()[0]!.id, task_type: 'learning' });
});

it.each([
  ['prose', '抱歉，我不能回答。', null],
  ['nothing', '', null],
  ['a broken object', '{"question": "为', null],
  ['an object without any field that was asked for', '{"title": "光反应", "reason": ""}', null],
  ['an object within prose', '好的：{"question": "为什么？"}', { question: '为什么？', points: [] }],
  ['an object without a required field', '{"points": [{"id": 3}]}', { points: [{ id: 3 }] }],
])('%s is an answer only when an object can be read from it', async (_, text, reply) => {
  engine.model.answer = () => text;
  const answer = askModel(question);
  if (reply) expect((await answer).reply).toEqual(reply);
  else {
    await expect(answer).rejects.toThrow('引导返回空结果');
    expect(getTasks()).toMatchObject([{ status: 'failed', error_message: '引导返回空结果' }]);
  }
});

it('takes prose where prose answers the question, but not the pieces of an object', async () => {
  engine.model.answer = () => '因为光反应需要光。';
  const ask = () => askModel({ ...question, proseField: 'question' });
  expect((await ask()).reply).toEqual({ question: '因为光反应需要光。', points: [] });
  engine.model.answer = () => '{"question": "因为';
  await expect(ask()).rejects.toThrow('引导返回空结果');
});

it('lets the model mend a broken object once, where that was asked for', async () => {
  const broken = '{"question":"甲"},"points":[{"id":1}]}';
  let repaired = '```json\n{"question":"甲","points":[{"id":1}]}\n```';
  engine.model.answer = (prompt) => (prompt === broken ? repaired : broken);
  const ask = () => askModel({ ...question, brokenMessage: '没修好' });

  const { reply, logId } = await ask();
  expect(reply).toEqual({ question: '甲', points: [{ id: 1 }] });
  expect(getLogById(logId!)).toMatchObject({ task_type: 'learning_json_repair', task_id: getTasks()[0]!.id });
  // The second request has no schema between the rules and the text.
  expect(engine.model.requests.map((request) => textsOf(request).length)).toEqual([3, 2]);

  repaired = '这段文字修不好。';
  await expect(ask()).rejects.toThrow('没修好');
});

it('pays for no repair of an answer that reached its limit, and keeps what it has cost', async () => {
  engine.provider('long');
  engine.model.answer = () => ({ question: '为什么？'.repeat(100) });
  await expect(askModel({ ...question, brokenMessage: '没修好' })).rejects.toThrow(
    '模型的回复太长，没写完就被截断了',
  );
  expect(engine.model.requests).toHaveLength(1);
  expect(getLogsByTaskId(getTasks()[0]!.id)).toMatchObject([
    { status: 'failed', response: expect.stringContaining('为什么？'), output_tokens: expect.any(Number) },
  ]);
});
