import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type FakeModelProvider, fakeProvider, startModelProvider } from '../../../../fakes/modelProvider.ts';
import { nodeById } from '../../../shared/tree.ts';
import { openTestMap, type TestMap } from '../../workspace/scope.fixture.ts';
import { type RecallController, useRecall } from './recall.ts';

const sounds: string[] = [];
class SilentAudio extends EventTarget {
  constructor(readonly src: string) {
    super();
  }
  load() {}
  pause() {}
  async play() {
    sounds.push(this.src.split('/').at(-1)!);
  }
}

let model: FakeModelProvider;
let map: TestMap;
let recall: RecallController;
beforeEach(async () => {
  sounds.length = 0;
  vi.stubGlobal('Audio', SilentAudio);
  model = await startModelProvider();
  map = await openTestMap();
  await desktopAPI.settings.saveProvider(fakeProvider(model));
  recall = useRecall(map.scope);
  const { relayout } = map.canvas;
  const still = {
    startLayoutAnimation() {},
    bringIntoView() {},
    flashNode() {},
    celebrateAtViewport() {},
    clearCelebration() {},
  };
  recall.attachEngine({ relayout, ...still });
});
afterEach(() => model.close());

const reply = (more = {}) => ({
  feedback: '对。',
  lit: [],
  mastered: [],
  given_up: [],
  wrong: [],
  question: '还有呢？',
  ...more,
});
const hidden = () => {
  const keys = Object.entries(map.keys).filter(([, key]) => map.scope.cv.canvasState.recallHidden?.has(key));
  return keys.map(([title]) => title);
};

it('hides what is to be recalled, also below a folded card, and puts the map back in the end', async () => {
  const { 图: root, A, B, b1 } = map.keys;
  await desktopAPI.db.createNode({ mindmap_id: map.mindmap.id, parent_id: Number(b1), title: 'b11' });
  await map.scope.load();
  map.scope.mm.updateNodes(new Map([root, A].map((key) => [key, { collapsed: 1 }])));

  await recall.start(B);
  expect(hidden()).toEqual(['b1', 'b2']);
  expect([root, A].map((key) => map.node(key)!.collapsed)).toEqual([0, 1]);
  expect(map.scope.leftPanel()).toBe('recall');
  model.answer = () => reply({ mastered: [`n${b1}`] });
  expect(await recall.send(' b1 ')).toBe(true);
  expect(hidden()).toEqual(['b2']);
  expect(map.scope.cv.canvasState.recallHidden!.size).toBe(2);
  expect(map.node(b1)!.recall_score).toBe(10);
  expect(sounds).toEqual(['applause.wav']);

  recall.exit();
  expect(hidden()).toEqual([]);
  expect([root, A].map((key) => map.node(key)!.collapsed)).toEqual([1, 1]);
  expect(nodeById(await desktopAPI.db.getNodes(map.mindmap.id), root)!.collapsed).toBe(0);
  expect(map.scope.leftPanel()).toBe(null);

  await recall.start(B);
  expect(recall.session()).toMatchObject({ resumed: true, turns: [{ answer: '' }, { answer: 'b1' }] });
  expect(hidden()).toEqual(['b2']);
});

it('an answer that comes after its recall was left changes nothing, and a failed one gives the words back', async () => {
  const { A, B } = map.keys;
  await recall.start(A);
  model.answer = () => reply({ mastered: [`n${map.keys.a1}`] });
  const answered = recall.send('a1');
  await recall.start(B);
  expect(await answered).toBe(true);
  expect(hidden()).toEqual(['b1', 'b2']);
  expect(recall.session()).toMatchObject({ title: 'B', turns: [{ answer: '' }] });

  vi.spyOn(console, 'error').mockImplementation(() => {});
  model.answer = () => '抱歉。';
  expect(await recall.send('b1')).toBe(false);
  expect(recall.error()).toBe('回想引导返回空结果');
  expect(recall.said()).toBe('');
});

it('begins anew only when the host has dropped the old recall', async () => {
  await recall.start(map.keys.A);
  const first = recall.session()!.session_id;
  let drop = () => {};
  map.host.intercept((channel) =>
    channel === 'recall:coach:restart' ? new Promise<void>((resolve) => (drop = resolve)) : undefined,
  );
  const restarted = recall.restart();
  await vi.waitFor(() => expect(map.host.calls).toContain('recall:coach:restart'));
  expect(map.host.calls.filter((call) => call === 'recall:coach:open')).toHaveLength(1);
  drop();
  await restarted;
  expect(recall.session()).toMatchObject({ resumed: false });
  expect(recall.session()!.session_id).not.toBe(first);
});
