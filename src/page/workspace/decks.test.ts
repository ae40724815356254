import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { getDatabase } from '../../db/index.ts';
import { editNode } from '../../db/maps/edits.ts';
import { serializeDeck } from '../../shared/deck.ts';
import { eventually } from '../../shared/eventually.fixture.ts';
import { openTestMap, type TestMap } from './scope.fixture.ts';

const deck = (title: string) => serializeDeck([{ title, body: '', narration: '', steps: [] }]);

let map: TestMap;
beforeEach(async () => {
  map = await openTestMap();
  const { A, a1, B } = map.keys;
  for (const key of [A, a1, B]) editNode({ id: Number(key), description: deck(key) });
  // Long ago: what was written in this very second may be written again in it.
  getDatabase().exec('UPDATE nodes SET updated_at = 1000');
  await map.scope.load();
  await map.settle();
  map.host.calls.length = 0;
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const decks = () => {
  const { A, a1, B, b1 } = map.keys;
  return [A, a1, B, b1].map((key) => map.node(key)!.description);
};

it('come when they are needed, each once, and the rest when the map is in front', async () => {
  const { scope, host, keys } = map;
  expect(decks()).toEqual([null, null, null, '']);
  await Promise.all([scope.decks.need([keys.A, keys.b1]), scope.decks.need([keys.A])]);
  expect(decks()).toEqual([deck(keys.A), null, null, '']);
  expect(host.calls).toEqual(['db:getDecks']);
  scope.setForeground(true);
  await eventually(() => expect(decks()).toEqual([deck(keys.A), deck(keys.a1), deck(keys.B), '']));
});

it('give way to what was written while they were on their way', async () => {
  const { scope, host, keys } = map;
  let letGo = () => {};
  const slow = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  host.intercept((channel) => channel === 'db:getDecks' && slow);
  const coming = scope.decks.bring([keys.A, keys.B]);
  await scope.edits.editNode(keys.A, { description: '' });
  letGo();
  await coming;
  expect(decks()).toEqual(['', null, deck(keys.B), '']);
});

it('are read once more when the map was read again while they were on their way', async () => {
  const { scope, host, keys } = map;
  const answers: (() => void)[] = [];
  host.intercept(
    (channel) => channel === 'db:getDecks' && new Promise<void>((resolve) => answers.push(resolve)),
  );
  const coming = scope.decks.bring([keys.A]);
  await eventually(() => expect(answers).toHaveLength(1));
  editNode({ id: Number(keys.A), description: deck('新') });
  await scope.load();
  answers[0]!();
  await eventually(() => expect(answers).toHaveLength(2));
  answers[1]!();
  await coming;
  expect(decks()[0]).toBe(deck('新'));
});

it('are asked for again when they came while the map was being read', async () => {
  const { scope, host, keys } = map;
  await scope.decks.bring([keys.A]);
  editNode({ id: Number(keys.A), description: deck('新') });
  const answers: (() => void)[] = [];
  host.intercept(
    (channel) => channel === 'db:getDecks' && new Promise<void>((resolve) => answers.push(resolve)),
  );
  scope.setForeground(true);
  await eventually(() => expect(answers).toHaveLength(1));
  const reading = scope.load();
  await eventually(() => expect(answers).toHaveLength(2));
  answers[0]!();
  await eventually(() => expect(decks()[1]).toBe(deck(keys.a1)));
  host.intercept(() => undefined);
  answers[1]!();
  await reading;
  await eventually(() => expect(decks()).toEqual([deck('新'), deck(keys.a1), deck(keys.B), '']));
});

it('stay on the host when a card is edited before its deck has come', async () => {
  const { scope, keys } = map;
  await scope.edits.editNode(keys.A, { title: '甲' });
  await scope.edits.reparent(keys.A, keys.B);
  await scope.edits.deleteSubtree(keys.B);
  await scope.undo.undo();
  expect(map.storedNode(keys.A)).toMatchObject({ title: '甲', description: deck(keys.A) });
});

it('stay when the map is read again, and those that have changed come with it', async () => {
  const { scope, host, keys } = map;
  await scope.decks.bring([keys.A, keys.B]);
  host.calls.length = 0;
  editNode({ id: Number(keys.B), description: deck('新') });
  await scope.load();
  expect(decks()).toEqual([deck(keys.A), null, deck('新'), '']);
  // Written again within the second in which it was read.
  editNode({ id: Number(keys.B), description: deck('更新') });
  await scope.load();
  expect(decks()[2]).toBe(deck('更新'));
  expect(host.calls.filter((channel) => channel === 'db:getDecks')).toHaveLength(2);
});

it('are told to be missing when the host is away, and come once it is back', async () => {
  const { scope, host, keys } = map;
  const alerts = vi.fn();
  vi.stubGlobal('alert', alerts);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  host.fail('db:getDecks');
  expect(await scope.decks.need([keys.A])).toBe(false);
  expect(alerts).toHaveBeenCalledTimes(1);
  host.fail('db:getDecks');
  scope.setForeground(true);
  await eventually(() => expect(console.error).toHaveBeenCalled());
  expect(decks()[0]).toBeNull();
  await scope.catchUp();
  await eventually(() => expect(decks()[0]).toBe(deck(keys.A)));
});
