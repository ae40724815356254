import { createRoot } from 'solid-js';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { startTestHost } from '../../bridge/testHost.fixture.ts';
import { createMindmap, createNode } from '../../db/maps/mindmaps.ts';
import { getRecallSchedule, saveRecallSchedule } from '../../db/practice/recallSchedules.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import type { RecallGrade } from '../../shared/records/recall.ts';
import { createNodeRound, type NodeRound } from './nodeRound.ts';
import { createRecallStats } from './reviewStats.ts';

let mindmap_id: number;
let round: NodeRound;
let leave = () => {};
beforeEach(() => {
  startTestHost();
  mindmap_id = createMindmap({ title: '光合作用' }).id;
  createRoot((dispose) => {
    leave = dispose;
    round = createNodeRound(createRecallStats());
  });
});
afterEach(() => leave());

const titles = () => round.items().map(({ title }) => title);
/** Due at once. */
function node(title: string, parent_id: number | null = null): number {
  const { id } = createNode({ mindmap_id, title, parent_id });
  saveRecallSchedule(id, getRecallSchedule(id));
  return id;
}

it('asks for no node again that was recalled with the one above it', async () => {
  const root = node('光合作用');
  const [light, , dark] = ['光反应', '水的来源', '暗反应'].map((title) => node(title, root));
  await round.load();
  expect(titles()).toEqual(['光合作用', '光反应', '水的来源', '暗反应']);

  // The learner has passed over the first two, and recalls the third with what is above it.
  const later = { ...getRecallSchedule(root), next_review: 4_000_000_000 };
  round.moveTo(2);
  for (const id of [light!, dark!]) saveRecallSchedule(id, later);
  round.keep({ node_id: light!, rating: 3 } as RecallGrade);
  await eventually(() => expect(titles()).toEqual(['光合作用', '光反应', '水的来源']));
  expect(round.current()?.title).toBe('水的来源');
  saveRecallSchedule(root, later);
  round.keep({ node_id: light!, rating: 3 } as RecallGrade);
  await eventually(() => expect(titles()).toEqual(['光反应', '水的来源']));
  expect(round.current()?.title).toBe('水的来源');
});

it('brings what falls due to whoever waits, and asks nothing that is recalled on another device', async () => {
  await round.load();
  const [light, dark] = [node('光反应'), node('暗反应')];
  await round.stats.reload();
  await eventually(() => expect(titles()).toEqual(['光反应', '暗反应']));
  const recallElsewhere = async (id: number) => {
    saveRecallSchedule(id, { ...getRecallSchedule(id), next_review: 4_000_000_000 });
    await round.stats.reload();
  };
  await recallElsewhere(dark);
  await eventually(() => expect(titles()).toEqual(['光反应']));
  // The one in front of the learner goes with the next step.
  await recallElsewhere(light);
  expect(titles()).toEqual(['光反应']);
  round.moveTo(1);
  await eventually(() => expect(titles()).toEqual([]));
});
