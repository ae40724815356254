/*
 * Checks that undo and redo keep the stored map and the shown one alike, also when another device
 * writes in between or the host fails. Each test opens a map of its own and works on it through
 * the edits of its scope. The other device is played by calling the database functions directly
 * and handing the change they return to scope.follow. The outcome is read from hostMap() for what
 * is stored and pageMap() for what is shown.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { deleteBranches, editNode, insertBelow } from '../../db/maps/edits.ts';
import { parseDeck } from '../../shared/deck.ts';
import { openTestMap, type TestMap } from './scope.fixture.ts';

let map: TestMap;
const alerts = vi.fn();
beforeEach(async () => {
  map = await openTestMap();
  // mockReset gives back the mock itself, emptied of the calls of the test before.
  vi.stubGlobal('alert', alerts.mockReset());
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it('undoes a chain of edits to exactly the map that was there, and redoes it', async () => {
  const { scope, keys } = map;
  const { edits, undo } = scope;
  // states[n] is the map after n edits: seven states for the six edits below.
  const states = [map.hostMap()];
  // Kept as functions, so that each edit begins only when the one before is done and its state is
  // noted. The last one deletes B with all that has been moved or added below it.
  const work = [
    () => edits.reparent(keys.a1, keys.B),
    () => edits.deleteSubtree(keys.A),
    () => edits.addChild(keys.B),
    () => edits.reorder(keys.b2, keys.b1, 'before'),
    () => edits.editNode(keys.B, { title: '乙', description: '一段话' }),
    () => edits.deleteSubtree(keys.B),
  ];
  for (const edit of work) {
    await edit();
    states.push(map.hostMap());
  }
  // Runs from the state after five edits back to the start; the loop for redo runs from the first
  // edit to the last.
  for (const expected of states.slice(0, -1).reverse()) {
    await undo.undo();
    expect(map.hostMap()).toEqual(expected);
    expect(map.pageMap()).toEqual(expected);
  }
  expect(undo.canUndo()).toBe(false);
  for (const expected of states.slice(1)) {
    await undo.redo();
    expect(map.hostMap()).toEqual(expected);
    expect(map.pageMap()).toEqual(expected);
  }
  expect(undo.canRedo()).toBe(false);
});

it('takes a question back with its answer, but not with what others have written in or below it', async () => {
  const { scope, keys } = map;
  async function ask(): Promise<number> {
    const question = { title: '为什么？', content: '原文', from_question: true };
    const id = Number(await scope.edits.addChild(keys.A, question));
    // The answer is written by the host and only shown here, and must not become a step of its
    // own.
    await scope.showAnswer(editNode({ id, description: '# 答' }));
    return id;
  }
  const answered = await ask();
  const before = map.hostMap();
  // One step back removes the card and the answer in it together.
  await scope.undo.undo();
  expect(map.storedNode(String(answered))).toBeUndefined();
  await scope.undo.redo();
  expect(map.hostMap()).toEqual(before);

  const shared = await ask();
  // From here on the card holds a child and a title from elsewhere, so taking the question back
  // may change nothing at all, nor may the redo after it.
  await scope.follow(insertBelow(shared, [{ title: '别处写的' }]));
  await scope.follow(editNode({ id: shared, title: '别处改的' }));
  const written = map.hostMap();
  await scope.undo.undo();
  expect(map.hostMap()).toEqual(written);
  await scope.undo.redo();
  expect(map.hostMap()).toEqual(written);
  expect(map.pageMap()).toEqual(written);
});

it('says that a step has failed, and leaves it to be tried again', async () => {
  const { scope, keys, host } = map;
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const start = map.hostMap();
  await scope.edits.reorder(keys.b2, keys.b1, 'before');
  const before = map.hostMap();
  host.fail('db:takeBack');
  // Does not reject: step catches the error, so the failure shows only in the alert and in the
  // history.
  await scope.undo.undo();
  await map.settle();
  expect(alerts.mock.calls).toEqual([['撤销失败: 没连上']]);
  expect(map.pageMap()).toEqual(before);
  // The step has not moved over to redo; it is still the newest one to undo.
  expect(scope.undo.canRedo()).toBe(false);

  // Replaces the failing answer, so that the same step now gets through.
  host.intercept(() => {});
  await scope.undo.undo();
  expect(map.hostMap()).toEqual(start);
});

it('passes over what another device has deleted, and still has it when it comes back', async () => {
  const { scope, keys, node } = map;
  await scope.edits.editNode(keys.B, { title: '乙' });
  await scope.edits.deleteSubtree(keys.a1);
  // A is the parent of a1, so the deletion of a1 can't be undone while A is missing.
  const elsewhere = deleteBranches(map.mindmap.id, [Number(keys.A)]);
  await scope.follow(elsewhere);
  // The first undo finds no place for a1 and passes over it, the second gives B its title back.
  await scope.undo.undo();
  await scope.undo.undo();
  expect([node(keys.a1), node(keys.B)!.title]).toEqual([undefined, 'B']);

  await scope.follow(await map.host.api.db.takeBack(elsewhere));
  // Redo the title and then the deletion of a1, which is still gone. The undo after them finds A
  // again and can put a1 below it.
  await scope.undo.redo();
  await scope.undo.redo();
  await scope.undo.undo();
  expect(node(keys.a1)!.parent_id).toBe(Number(keys.A));
  expect(map.pageMap()).toEqual(map.hostMap());
});

it('promises all cards back only where the newest step has deleted them', async () => {
  const { scope, keys, host } = map;
  await scope.edits.deleteSubtree(keys.a1);
  // The root is deleted elsewhere, so the newest step here is still the deletion of a1, and
  // undoing it would not bring all cards back.
  const elsewhere = deleteBranches(map.mindmap.id, [Number(keys.图)]);
  await scope.follow(elsewhere);
  expect([scope.undo.canUndo(), scope.undo.hasEmptiedMap()]).toEqual([true, false]);
  await scope.follow(await host.api.db.takeBack(elsewhere));
  await scope.edits.deleteSubtree(keys.图);
  expect(scope.undo.hasEmptiedMap()).toBe(true);
});

it('leaves a lecture alone that another device has written since', async () => {
  const { scope, keys } = map;
  await scope.edits.editNode(keys.B, { title: '乙', description: '先写的' });
  await scope.follow(editNode({ id: Number(keys.B), description: '后写的' }));
  const written = () => {
    const { title, description } = map.storedNode(keys.B)!;
    return [title, ...parseDeck(description).map(({ body }) => body)];
  };
  // Each field is judged by itself: the title goes back, the description written since stays.
  await scope.undo.undo();
  expect(written()).toEqual(['B', '后写的']);
  await scope.undo.redo();
  expect(written()).toEqual(['乙', '后写的']);
  expect(map.pageMap()).toEqual(map.hostMap());
});

it('holds a second step until the first is done', async () => {
  const { scope, keys } = map;
  const start = map.hostMap();
  // Nothing is awaited until the last call. The edits and undos wait in one queue, so the first
  // undo meets the finished deletion and the second the finished move.
  void scope.edits.reparent(keys.A, keys.B);
  void scope.edits.deleteSubtree(keys.A);
  void scope.undo.undo();
  await scope.undo.undo();
  expect(map.hostMap()).toEqual(start);
});

it('undoes the newest AI turn as a whole, and no earlier one', async () => {
  const { scope, keys, node } = map;
  const { undo, edits } = scope;
  expect(undo.pushAiTurnMarker(7)).toBe(7);
  await edits.editNode(keys.A, { title: '甲' });
  // Without a number the marker takes the one after the highest so far, here 8 after 7.
  expect(undo.pushAiTurnMarker()).toBe(8);
  await edits.editNode(keys.B, { title: '乙' });
  await edits.editNode(keys.b1, { title: '乙一' });

  // Refused, since turn 8 is newer. Undoing 8 then takes back both of its edits and leaves the
  // title from turn 7.
  await undo.undoAiTurn(7);
  expect(node(keys.b1)!.title).toBe('乙一');
  await undo.undoAiTurn(8);
  expect([keys.A, keys.B, keys.b1].map((key) => node(key)!.title)).toEqual(['甲', 'B', 'b1']);
  await undo.undoAiTurn(7);
  expect(node(keys.A)!.title).toBe('A');
  // Markers count as entries of the history too, so this also shows that none has been left
  // behind.
  expect(undo.canUndo()).toBe(false);
});
