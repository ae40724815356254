import { beforeEach, expect, test } from 'vitest';
import { useTemporaryDatabase } from '../temporaryDatabase.fixture.ts';
import { addChild, deleteBranches } from './edits.ts';
import { createMindmap, createNode, listNodes, readMindmap } from './mindmaps.ts';
import { rearrange } from './rearrange.ts';
import { takeBack } from './takeBack.ts';

useTemporaryDatabase();

let mindmapId: number;
let root: number;
beforeEach(() => {
  mindmapId = createMindmap({ title: '图' }).id;
  root = createNode({ mindmap_id: mindmapId, title: '图', node_type: 'root' }).id;
});

const GROUP = -1;

/** The given cards and a new group, each hung below one that stands before it. */
function hangAnew(cards: readonly number[], parentOf: (place: number) => number) {
  const placements = [{ id: root, parent_id: null as number | null, level: 0, sort_order: 0 }];
  for (const id of [GROUP, ...cards]) {
    const parent = placements[parentOf(placements.length)]!;
    const sort_order = placements.filter((each) => each.parent_id === parent.id).length;
    placements.push({ id, parent_id: parent.id, level: parent.level + 1, sort_order });
  }
  const node_type = 'branch';
  return rearrange(
    mindmapId,
    placements.map((place) => ({ ...place, title: `${place.id}`, node_type })),
  );
}

function places() {
  const { nodes, edges } = readMindmap(mindmapId)!;
  return {
    nodes: nodes
      .map(({ id, parent_id, level, sort_order, node_type }) => [id, parent_id, level, sort_order, node_type])
      .toSorted(),
    lines: edges.map((edge) => `${edge.source_node_id} → ${edge.target_node_id}`).toSorted(),
  };
}

test('a map that was put in order can be taken back to exactly what it was, and put in order again', () => {
  let seed = 1;
  const random = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % below;
  };
  const cards = [root];
  for (let count = 0; count < 15; count++) {
    cards.push(addChild(cards[random(cards.length)]!, { title: `${count}` }).nodes[0]!.id);
  }
  for (let recap = 0; recap < 15; recap++) {
    const before = places();
    const shuffled = cards.slice(1).sort(() => random(3) - 1);
    const { change } = hangAnew(shuffled, (count) => random(count));
    const after = places();
    const undone = takeBack(change);
    expect(places()).toEqual(before);
    takeBack(undone);
    expect(places()).toEqual(after);
  }
});

test('a card whose old place is gone does not go with the group that it was put into', () => {
  const old = addChild(root, { title: '旧处' }).nodes[0]!.id;
  const card = addChild(old, { title: '讲稿' }).nodes[0]!.id;
  const { change } = hangAnew([old, card], (count) => (count === 3 ? 1 : 0));
  deleteBranches(mindmapId, [old]);
  takeBack(change);
  expect(listNodes(mindmapId).map(({ title, parent_id }) => [title, parent_id])).toEqual([
    ['图', null],
    ['讲稿', root],
  ]);
});
