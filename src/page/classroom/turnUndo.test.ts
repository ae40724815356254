import { expect, it } from 'vitest';
import { editNode } from '../../db/maps/edits.ts';
import { applyNodeChangesWithUndo } from '../../maps/nodeChanges.ts';
import type { SessionMessage } from '../../shared/records/learning.ts';
import { openTestMap } from '../workspace/scope.fixture.ts';
import { createTurnUndo } from './turnUndo.ts';

it('offers the turns of a class one after another, also those from before the map was worked on', async () => {
  const map = await openTestMap();
  const { scope, keys, mindmap } = map;
  const teach = (title: string, markerId: number): SessionMessage => {
    const proposal = { type: 'create' as const, title, parentId: Number(keys.A) };
    const applied = applyNodeChangesWithUndo(mindmap.id, [proposal], new Map());
    return { role: 'assistant', content: title, nodeChanges: { markerId, ...applied } };
  };
  const titles = () => map.hostMap().nodes.map(({ title }) => title);
  const start = titles();
  const old = teach('旧', 1);
  editNode({ id: Number(keys.B), title: 'B', content: '手写的' });
  const turns = [old, teach('新', 2)];
  await scope.load();

  const turnUndo = createTurnUndo(scope);
  await turnUndo.restore(1, turns);
  await turnUndo.restore(1, turns);
  const offered = () => turns.map((turn) => turnUndo.canTakeBack(1, turn));
  expect(offered()).toEqual([false, true]);
  await turnUndo.takeBack(1, [turns[1]!]);
  expect([titles(), offered()]).toEqual([
    [...start, '旧'],
    [true, false],
  ]);
  await turnUndo.takeBack(1, [old]);
  expect([titles(), offered(), scope.undo.canUndo()]).toEqual([start, [false, false], false]);
});
