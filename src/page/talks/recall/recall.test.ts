/*
 * Drives the recall controller on a test map, with a fake model in the coach's place and host
 * channels that can be held back or broken. Model, map and controller are made anew for each test,
 * and `model.answer` has to be set before the step that asks the coach. Results are read from the
 * controller, from the set of hidden keys in the canvas state and from the nodes on the page or at
 * the host.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { type FakeModelProvider, fakeProvider, startModelProvider } from '../../../../fakes/modelProvider.ts';
import { EVENTS_RESUMED } from '../../../bridge/webBridge.ts';
import { addChild, editNode, moveBranch } from '../../../db/maps/edits.ts';
import { endRecall } from '../../../db/practice/recallSessions.ts';
import { coachReply } from '../../../practice/recall/coachReply.fixture.ts';
import type { Channel } from '../../../shared/api/desktopApi.ts';
import { eventually } from '../../../shared/eventually.fixture.ts';
import { nodeById } from '../../../shared/tree.ts';
import { openTestMap, type TestMap } from '../../workspace/scope.fixture.ts';
import { type RecallController, useRecall } from './recall.ts';

/**
 * File names of the sounds played. The array is shared by the tests and therefore emptied before
 * each.
 */
const sounds: string[] = [];
let model: FakeModelProvider;
let map: TestMap;
let recall: RecallController;
beforeEach(async () => {
  sounds.length = 0;
  vi.spyOn(HTMLMediaElement.prototype, 'load').mockReturnValue();
  vi.spyOn(HTMLMediaElement.prototype, 'pause').mockReturnValue();
  // A `function`, not an arrow, because `this` has to be the element that is played. Only the last
  // part of its source is kept, such as `applause.wav`.
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function (this: HTMLMediaElement) {
    sounds.push(this.src.split('/').at(-1)!);
  });
  model = await startModelProvider();
  map = await openTestMap();
  await desktopAPI.settings.saveProvider(fakeProvider(model));
  recall = useRecall(map.scope);
  // `relayout` stays the one of the test map, so that its calls can be checked; the other parts of
  // the engine do nothing.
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

/**
 * Turns hidden keys back into titles. It knows only the nodes in `map.keys`, so one added later is
 * not listed, and a missing set gives an empty list just as an empty one does.
 */
const hidden = () => {
  const keys = Object.entries(map.keys).filter(([, key]) => map.scope.cv.canvasState.recallHidden?.has(key));
  return keys.map(([title]) => title);
};

it('hides what is to be recalled, also below a folded card, and puts the map back in the end', async () => {
  const { 图: root, A, B, b1 } = map.keys;
  await desktopAPI.db.createNode({ mindmap_id: map.mindmap.id, parent_id: Number(b1), title: 'b11' });
  await map.scope.load();
  // Folds both on the page only; the host still has the root open, which is checked again after
  // the recall.
  map.scope.mm.updateNodes(new Map([root, A].map((key) => [key, { collapsed: 1 }])));

  await recall.start(B);
  expect(hidden()).toEqual(['b1', 'b2']);
  // The root lies on the way to B and is opened. A does not, and stays folded.
  expect([root, A].map((key) => map.node(key)!.collapsed)).toEqual([0, 1]);
  expect(map.scope.leftPanel()).toBe('recall');
  model.answer = () => coachReply({ mastered: [`n${b1}`] });
  // The blanks are trimmed: the resumed talk below holds the answer as `b1`.
  expect(await recall.send(' b1 ')).toBe(true);
  expect(hidden()).toEqual(['b2']);
  // b2 and b11 are left. `hidden()` cannot name b11, so the size shows that mastering b1 does not
  // uncover its child.
  expect(map.scope.cv.canvasState.recallHidden!.size).toBe(2);
  expect(map.node(b1)!.recall_score).toBe(10);
  expect(sounds).toEqual(['applause.wav']);

  recall.exit();
  expect(hidden()).toEqual([]);
  // Leaving restores the folding that the page had before, not the one at the host.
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
  model.answer = () => coachReply({ mastered: [`n${map.keys.a1}`] });
  // Not awaited, so that B is started while the answer for A is still on its way.
  const answered = recall.send('a1');
  await recall.start(B);
  expect(await answered).toBe(true);
  expect(hidden()).toEqual(['b1', 'b2']);
  // Only the opening turn: the answer meant for A has not slipped into the talk about B.
  expect(recall.session()).toMatchObject({ title: 'B', turns: [{ answer: '' }] });

  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Not built by `coachReply`, so the turn fails.
  model.answer = () => '抱歉。';
  expect(await recall.send('b1')).toBe(false);
  expect(recall.error()).toBe('回想引导返回空结果');
  expect(recall.said()).toBe('');
});

it('begins anew only when the host has dropped the old recall', async () => {
  await recall.start(map.keys.A);
  const first = recall.session()!.session_id;
  let drop = () => {};
  // Holds back the restart alone; undefined lets other channels through.
  map.host.intercept((channel) =>
    channel === 'recall:coach:restart' ? new Promise<void>((resolve) => (drop = resolve)) : undefined,
  );
  const restarted = recall.restart();
  // Without this wait the count below could be taken before the restart was even asked for.
  await eventually(() => expect(map.host.calls).toContain('recall:coach:restart'));
  // The one call comes from `start`. A second before `drop` would mean that the new recall did not
  // wait for the old one to go.
  expect(map.host.calls.filter((call) => call === 'recall:coach:open')).toHaveLength(1);
  drop();
  await restarted;
  expect(recall.session()).toMatchObject({ resumed: false });
  expect(recall.session()!.session_id).not.toBe(first);
});

it('stays covered when another device adds to it, folds its way or arranges the map anew', async () => {
  const { 图: root, A, B } = map.keys;
  await recall.start(B);
  const added = addChild(Number(B), { title: 'b3' });
  await map.scope.follow(added);
  const { recallHidden } = map.scope.cv.canvasState;
  // b3 is not in `map.keys`, so it is looked up by its id.
  expect(recallHidden!.has(String(added.nodes[0]!.id))).toBe(true);

  // These edits go to the database directly, and the page meets them only on `load`. The way to B
  // is then root, A, B, with both ancestors folded at the host, and both have to be open on the
  // page.
  moveBranch(Number(B), Number(A));
  editNode({ id: Number(root), collapsed: 1 });
  editNode({ id: Number(A), collapsed: 1 });
  // Cleared so that the last call checked below must come from this load.
  map.canvas.relayout.mockClear();
  await map.scope.load();
  expect([root, A].map((key) => map.node(key)!.collapsed)).toEqual([0, 0]);
  expect(hidden()).toEqual(['b1', 'b2']);
  expect(map.canvas.relayout).toHaveBeenLastCalledWith(B, 'center-in-viewport');
});

describe('an answer that the coach gives while the page is away', () => {
  // Goes through the draft, so that a test can see whether the box is emptied.
  const sent = async (words: string) => {
    recall.draft().write(words);
    return recall.send(recall.draft().text());
  };
  /** The host does what it is asked, and the page never hears of it. */
  const breakLineAt = (broken: Channel) => {
    const failure = Promise.reject(new Error('连接断了'));
    // The promise is rejected before anyone asks for it; this handler keeps it from being reported
    // as unhandled.
    failure.catch(() => {});
    map.host.intercept((channel) => channel === broken && failure);
  };
  // `void` matters: Vitest takes a function returned from `beforeEach` as a cleanup, and a spy is
  // a function.
  beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}));

  it('is shown, and takes the words out of the text box', async () => {
    await recall.start(map.keys.B);
    model.answer = () => coachReply({ mastered: [`n${map.keys.b1}`] });
    breakLineAt('recall:coach:turn');
    // The call itself is rejected, yet `send` gives true, because the host has the answer.
    expect(await sent('b1')).toBe(true);
    expect(recall.error()).toBe('');
    expect(recall.draft().text()).toBe('');
    expect(recall.session()!.turns).toMatchObject([{}, { answer: 'b1', settled: [{ title: 'b1' }] }]);
  });

  it('is waited for, and the words are back when there is none', async () => {
    await recall.start(map.keys.B);
    let answer = (_: unknown) => {};
    const reply = new Promise((resolve) => (answer = resolve));
    model.answer = () => reply;
    const { session_id } = recall.session()!;
    // Bypasses the controller, as another device would, with the same words as in the box here.
    const elsewhere = desktopAPI.recall.coachTurn(session_id, 'b1').catch(() => {});
    recall.draft().write('b1');
    await eventually(() => expect([recall.said(), recall.busy()]).toEqual(['b1', true]));
    // Refused while the coach is still busy with the words from elsewhere.
    expect(await recall.send('b1')).toBe(false);
    answer('抱歉。');
    await elsewhere;
    // Sent only after the other call has settled, so the page reads a turn that has already
    // failed.
    window.dispatchEvent(new Event(EVENTS_RESUMED));
    await eventually(() => expect(recall.error()).toBe('这一句没能判出来'));
    expect([recall.draft().text(), recall.busy()]).toEqual(['b1', false]);
  });

  it('may also be the last one', async () => {
    await recall.start(map.keys.B);
    model.answer = () =>
      coachReply({
        given_up: ['b1', 'b2'].map((child) => ({ id: `n${map.keys[child as 'b1']}`, score: 2 })),
      });
    breakLineAt('recall:coach:finish');
    await recall.finish();
    // The broken line hides the result of `finish`, but the grade is there all the same; two
    // children given up with score 2 lead to rating 1.
    expect([recall.phase(), recall.error(), recall.grade()!.rating]).toEqual(['graded', '', 1]);
    expect(hidden()).toEqual([]);
    // Null, not just an empty set, which `hidden()` could not tell apart.
    expect(map.scope.cv.canvasState.recallHidden).toBeNull();
  });
});

it('begins anew with the words that were kept when another device has ended it', async () => {
  await recall.start(map.keys.B);
  const { session_id } = recall.session()!;
  // Ends the session behind the page's back, so the next `send` still starts from the old id.
  endRecall(session_id, 'graded');
  model.answer = () => coachReply({ mastered: [`n${map.keys.b2}`] });
  expect(await recall.send('b2')).toBe(true);
  expect(recall.session()!.session_id).not.toBe(session_id);
  expect(recall.session()!.turns).toMatchObject([{}, { answer: 'b2' }]);
});
