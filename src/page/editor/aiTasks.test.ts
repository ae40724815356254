import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { KnowledgeBase, RetrievalResult } from '../../shared/records/knowledge.ts';
import type { Task, TaskRequest } from '../../shared/records/task.ts';
import { openTestMap, type TestMap } from '../workspace/scope.fixture.ts';
import { type NodeTaskType, startAiTask } from './aiTasks.ts';
import type { PromptRequest } from './PromptDialog.tsx';
import { askAboutSelection } from './passageQuestion.ts';

let map: TestMap;
let started: TaskRequest[];
const alerts = vi.fn();
const providers = vi.fn();

beforeEach(async () => {
  map = await openTestMap();
  started = [];
  const { ai, settings } = map.host.api;
  vi.spyOn(settings, 'getProviders').mockImplementation(providers);
  vi.spyOn(ai, 'startTask').mockImplementation(async (request) => {
    started.push(request);
    return {} as Task;
  });
  providers.mockReset().mockResolvedValue([
    { id: 3, is_default: 0 },
    { id: 2, is_default: 1 },
  ]);
  alerts.mockReset();
  vi.stubGlobal('alert', alerts);
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it.each<[NodeTaskType, string | null, string | null]>([
  ['expand', '', ''],
  ['expand', null, null],
  ['enrich', '多举例', '多举例'],
  ['correct', null, null],
  ['correct', '少了水', '少了水'],
])('%s, answered with %j, starts with the prompt %j', async (type, answer, prompt) => {
  await startAiTask(async () => answer, type, map.node(map.keys.A));
  expect(started.map((task) => task.prompt)).toEqual(prompt === null ? [] : [prompt]);
  if (prompt !== null) expect(started[0]).toMatchObject({ provider_id: 2, node_id: Number(map.keys.A) });
});

it('rests on the base that the map remembers, and goes on without it when the search fails', async () => {
  const { kb, settings } = map.host.api;
  const node = map.node(map.keys.A)!;
  const [filled, empty] = [1, 2].map((id) => ({ id, chunk_count: 2 - id }) as KnowledgeBase);
  vi.spyOn(kb, 'list').mockResolvedValue([filled!, empty!]);
  const query = vi.spyOn(kb, 'query').mockResolvedValue({ context: '[1] 出处' } as RetrievalResult);
  const start = async (chosen: number, type: NodeTaskType = 'expand') => {
    await settings.setSetting(`prompt_kb_${node.mindmap_id}`, chosen);
    await startAiTask(async () => '少了水', type, node);
    return started.at(-1)!.ragContext;
  };
  expect(await start(2)).toBeUndefined();
  expect(query).not.toHaveBeenCalled();
  expect(await start(1)).toBe('[1] 出处');
  expect(await start(1, 'correct')).toBe('[1] 出处');
  expect(query.mock.calls.map(([asked]) => asked.query)).toEqual([node.title, '少了水']);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  query.mockRejectedValue(new Error('offline'));
  expect(await start(1)).toBeUndefined();
  expect(started).toHaveLength(4);
});

it('says what is missing before it asks anything', async () => {
  const ask = vi.fn();
  await startAiTask(ask, 'expand', undefined);
  providers.mockResolvedValue([]);
  await startAiTask(ask, 'expand', map.node(map.keys.A));
  vi.spyOn(console, 'error').mockImplementation(() => {});
  providers.mockRejectedValue(new Error("Error invoking remote method 'settings:getProviders': Error: 断了"));
  await startAiTask(ask, 'expand', map.node(map.keys.A));
  expect(alerts.mock.calls.flat()).toEqual([
    '请先创建或打开一个思维导图',
    '未配置 AI 提供商，请先在设置中添加',
    '启动 AI 任务失败: 断了',
  ]);
  expect(ask).not.toHaveBeenCalled();
  expect(started).toEqual([]);
});

it('turns a passage into a question of its own, with the words it was given or the default ones', async () => {
  const { scope, keys, node } = map;
  const passage = ` ${'光'.repeat(30)}\n${'能'.repeat(29)} `;
  const clipped = `${'光'.repeat(30)} ${'能'.repeat(9)}`;
  const requests: PromptRequest[] = [];
  const ask = async (request: PromptRequest) => {
    requests.push(request);
    return '';
  };
  await askAboutSelection(scope, ask, keys.a1, passage);
  expect(requests).toEqual([
    expect.objectContaining({
      title: `针对选中内容提问：${'光'.repeat(24)}…`,
      text: `解释「${clipped}…」`,
      allowEmpty: true,
    }),
  ]);
  expect(started).toEqual([expect.objectContaining({ task_type: 'enrich', prompt: '' })]);
  expect(node(String(started[0]!.node_id))).toMatchObject({
    parent_id: Number(keys.a1),
    title: `解释「${clipped}…」`,
    content: passage.trim(),
  });

  await askAboutSelection(scope, async () => null, keys.a1, passage);
  expect(started).toHaveLength(1);
  expect(scope.mm.getChildren(keys.a1)).toHaveLength(1);
});
