import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { type Engine, startEngine } from '../../ai/engine.fixture.ts';
import { addChild, deleteBranches, moveBranch } from '../../db/maps/edits.ts';
import { listEdges, listNodes, updateNode } from '../../db/maps/mindmaps.ts';
import { getTasks } from '../../db/tasks.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import type { RecapReport } from '../../shared/records/recap.ts';
import { abortRecap, estimateRecap, startRecap } from './recap.ts';

let engine: Engine;
let mapId: number;
let ids: Record<string, number>;

/** 图 with A (A1, A2), B (B1) and C. */
beforeEach(async () => {
  engine = await startEngine();
  engine.provider('ok');
  const root = engine.node({ title: '图', node_type: 'root' });
  mapId = root.mindmap_id;
  ids = { 图: root.id };
  for (const [title, parent] of Object.entries({ A: '图', A1: 'A', A2: 'A', B: '图', B1: 'B', C: '图' })) {
    ids[title] = addChild(ids[parent]!, { title }).nodes[0]!.id;
  }
});
afterEach(() => engine.close());

/** The map as indented titles, which shows only what can be reached from the root. */
function tree(parent: number | null = null, depth = 0): string[] {
  return listNodes(mapId)
    .filter((node) => node.parent_id === parent)
    .flatMap((node) => [`${' '.repeat(depth)}${node.title}`, ...tree(node.id, depth + 1)]);
}

/** Each answer makes one round; the last one is given again and again. */
async function recap(...answers: (object | string | (() => object))[]): Promise<RecapReport> {
  engine.model.answer = () => {
    const answer = answers.length > 1 ? answers.shift() : answers[0];
    return typeof answer === 'function' ? answer() : answer;
  };
  startRecap(mapId);
  await eventually(() => expect(getTasks()[0]!.status).not.toBe('running'));
  return JSON.parse(getTasks()[0]!.result);
}

const move = (node: string, to_parent: unknown) => ({ node_id: ids[node], to_parent, reason: '判据 2' });
const payloads = () =>
  engine.model.requests.map(
    ({ body }) => JSON.parse(body.messages.at(-1)!.content) as Record<string, string>,
  );
/** Moves between two parents that come to nothing, all of them counted. */
const manyOrders = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ under: `无${index}`, sequence: [1, 2], reason: '' }));

test('groups, moves and orders are written in one step, and every page reads the map again', async () => {
  const { mindmap_id, apply, apply_error } = await recap({
    new_groups: [{ key: 'a', title: '合', under: ids.图, reason: '判据 11' }],
    moves: [move('B', 'a'), move('C', 'a'), move('A1', `#${ids.B}`)],
    orders: [{ under: 'a', sequence: [ids.C, String(ids.B)], reason: '判据 10' }],
    gaps: [{ title: 'D', why: '缺了它', under: 'a' }],
  });
  expect(tree()).toEqual(['图', ' 合', '  C', '  B', '   A1', '   B1', ' A', '  A2']);
  const group = listNodes(mapId).find(({ title }) => title === '合')!;
  expect(apply).toMatchObject({
    before: { roots: 1, max_level: 2 },
    after: { source_nodes: 7, new_groups: 1, moves_applied: 3, orders_applied: 1, max_level: 3, dropped: 0 },
    gaps: [{ title: 'D', parent_id: group.id }],
  });
  expect(apply_error).toBe('');
  const lines = listEdges(mapId).map(({ source_node_id, target_node_id }) => [
    source_node_id,
    target_node_id,
  ]);
  const parents = listNodes(mapId).flatMap(({ id, parent_id }) => (parent_id ? [[parent_id, id]] : []));
  expect(lines.toSorted()).toEqual(parents.toSorted());
  expect(listNodes(mapId).map(({ title, level, node_type }) => [title, level, node_type])).toContainEqual([
    'A1',
    3,
    'leaf',
  ]);
  await eventually(() =>
    expect(engine.events.at(-1)).toEqual({
      event: 'mindmap:nodes-changed',
      payload: { mindmap_id, restructured: true },
    }),
  );
});

test('a group without a place takes along what was to hang below it, and a branch never goes below itself', async () => {
  const { apply } = await recap({
    new_groups: [
      { key: 'a', title: '甲', under: 'b' },
      { key: 'b', title: '乙', under: 'zz' },
    ],
    moves: [move('A', ids.A1), move('C', 'a'), move('B1', ids.A)],
    orders: [{ under: ids.图, sequence: [ids.B1, ids.图, '无', ids.A] }],
  });
  expect(tree()).toEqual(['图', ' A', '  A1', '  B1', '  A2', ' B', ' C']);
  expect(apply!.warnings).toEqual([
    '新建分组「乙」 要挂在 zz 之下，图里没有，这个分组没建',
    '新建分组「甲」 要挂在 b 之下，图里没有，这个分组没建',
    `#${ids.A}「A」 挂过去会套成环，保持原位`,
    `#${ids.C}「C」 要挂的 a 不存在，保持原位`,
    '兄弟次序里的「B1」不挂在要排的那个父节点底下，这一条不排',
    `兄弟次序把父节点 ${ids.图} 自己排进了孩子里，这一条不排`,
    '兄弟次序里列出的 无 在图里找不到，这一条不排',
    `兄弟次序 ${ids.图} 底下只剩 1 个能排的孩子，谈不上先后，这一条作废`,
  ]);
});

describe('rounds', () => {
  test('end with the first one that has fewer than 60 changes; the next one sees what was changed', async () => {
    const first = {
      new_groups: [{ key: 'a', title: '合', under: ids.图, reason: '' }],
      orders: manyOrders(59),
    };
    const report = await recap(first, { moves: [move('C', 'g0:a')], orders: manyOrders(58) });
    expect(report).toMatchObject({ calls: 2, stopped_by: 'fewer_than_cap' });
    const [before, after] = payloads();
    expect(Object.keys(before!)).toEqual(['mindmap_tree']);
    expect(after!.mindmap_tree).toContain('\n  - g0:a「合」\n');
    expect(after!.created_groups).toBe(
      '【已建分组清单】这些主题前面几轮已经立好，同方面的知识直接挂进去，编号照抄：\n- g0:a「合」挂在 图 下，现有 0 个子项',
    );
    expect(tree().slice(0, 3)).toEqual(['图', ' 合', '  C']);
  });

  test('a failed one ends them, and what the earlier ones have changed is written', async () => {
    const report = await recap({ moves: [move('C', ids.A)], orders: manyOrders(59) }, '这张图已经很好了。');
    expect(report).toMatchObject({
      calls: 2,
      stopped_by: 'failed',
      failed_rounds: [{ round: 1, error: '模型未返回可用的改动计划（结构化输出未过校验）' }],
      apply: { after: { moves_applied: 1 } },
    });
  });

  test.each([
    [{}, 'fewer_than_cap', ''],
    ['图已经排好了。', 'failed', '整理没能问出结果：模型未返回可用的改动计划（结构化输出未过校验）'],
  ])('%j changes nothing', async (answer, stopped_by, apply_error) => {
    const events = engine.events.length;
    expect(await recap(answer)).toMatchObject({ calls: 1, stopped_by, apply: null, apply_error });
    expect(engine.events.slice(events).map(({ event }) => event)).not.toContain('mindmap:nodes-changed');
  });
});

describe('meanwhile', () => {
  test('what people move and add stays where they put it', async () => {
    await recap(() => {
      const mine = addChild(ids.C!, { title: '我的' }).nodes[0]!.id;
      moveBranch(ids.A2!, mine);
      moveBranch(ids.B!, ids.A!);
      return { moves: [move('A2', ids.图), move('B', ids.C), move('A1', ids.图)] };
    });
    expect(tree()).toEqual(['图', ' A', '  B', '   B1', ' A1', ' C', '  我的', '   A2']);
    expect(listNodes(mapId).find(({ title }) => title === 'A2')!.level).toBe(3);
  });

  test('a card that is deleted takes the recap back', async () => {
    const { apply, apply_error } = await recap(() => {
      deleteBranches(mapId, [ids.B1!]);
      return { moves: [move('C', ids.A)] };
    });
    expect(tree()).toEqual(['图', ' A', '  A1', '  A2', ' B', ' C']);
    expect(apply).toBeNull();
    expect(apply_error).toBe(
      `重排没能写入这张图：复盘期间这张图被改过：原节点 #${ids.B1}「B1」已经不在了，本次重排已回滚`,
    );
  });

  test('one recap of a map runs, until it is stopped', async () => {
    expect(abortRecap(mapId)).toBe(false);
    const before = tree();
    await recap(() => {
      expect(() => startRecap(mapId)).toThrow('这张思维导图的复盘正在运行中，请等它结束或先中止');
      expect(abortRecap(mapId)).toBe(true);
      return { moves: [move('C', ids.A)] };
    });
    expect(getTasks()[0]).toMatchObject({ status: 'stopped', error_message: '复盘已中止' });
    expect(tree()).toEqual(before);
    await eventually(() => expect(abortRecap(mapId)).toBe(false));
  });
});

test('parents that loop, or are missing, end at a top of their own', async () => {
  const first = engine.node({ title: '甲' });
  const second = engine.node({ title: '乙', parent_id: first.id });
  updateNode({ id: first.id, parent_id: second.id });
  engine.node({ title: '丙', parent_id: 999 });
  expect(estimateRecap(mapId)).toMatchObject({ nodeCount: 10, rootCount: 3, maxLevel: 2, deepNodes: 0 });
  await recap({ moves: [{ node_id: first.id, to_parent: ids.C }] });
  expect(tree()).toEqual(['图', ' A', '  A1', '  A2', ' B', '  B1', ' C', '  甲', '   乙', '丙']);
});
