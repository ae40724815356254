import { createRoot, createSignal } from 'solid-js';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EVENTS_RESUMED } from '../../bridge/webBridge.ts';
import { createHostData, type HostData } from './hostData.ts';

interface Card {
  id: number;
  title: string;
}

/** The questions that wait for an answer, oldest first. */
let asked: { map: string; answer: (cards: Card[]) => Promise<void>; fail: (why: string) => Promise<void> }[];
let cards: HostData<Card[]>;
let tell: () => void;
const unsubscribe = vi.fn();
const [map, setMap] = createSignal<string | null>('A');
let leave: () => void;

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  asked = [];
  unsubscribe.mockClear();
  setMap('A');
  createRoot((dispose) => {
    leave = dispose;
    const load = (of: string) =>
      new Promise<Card[]>((resolve, reject) => {
        const settled = () => new Promise<void>((done) => setTimeout(done));
        asked.push({
          map: of,
          answer(answer) {
            resolve(answer);
            return settled();
          },
          fail(why) {
            reject(new Error(why));
            return settled();
          },
        });
      });
    cards = createHostData('cards', load, {
      of: map,
      on: [
        (reload) => {
          tell = reload;
          return unsubscribe;
        },
      ],
    });
  });
});
afterEach(() => leave());

const titles = () =>
  cards()
    ?.map(({ title }) => title)
    .join();
const card = (id: number, title = `card ${id}`) => ({ id, title });

it('keeps what is shown while it is loaded again, also when that fails', async () => {
  expect([cards(), cards.loading]).toEqual([undefined, true]);
  await asked[0]!.answer([card(1)]);
  tell();
  expect([titles(), cards.loading]).toEqual(['card 1', false]);
  await asked[1]!.fail('offline');
  expect([titles(), cards.error]).toEqual(['card 1', 'offline']);
  window.dispatchEvent(new Event(EVENTS_RESUMED));
  await asked[2]!.answer([card(2)]);
  expect([titles(), cards.error]).toEqual(['card 2', '']);
});

it('takes the answer to the newest question, whichever comes last', async () => {
  await Promise.resolve();
  tell();
  await asked[1]!.answer([card(2)]);
  await asked[0]!.answer([card(1)]);
  expect(titles()).toBe('card 2');
});

it('shows nothing of one map under the name of another', async () => {
  await asked[0]!.answer([card(1)]);
  setMap('B');
  expect([cards(), cards.loading]).toEqual([undefined, true]);
  await asked[1]!.fail('gone');
  expect([asked[1]!.map, cards(), cards.loading, cards.error]).toEqual(['B', undefined, false, 'gone']);
  setMap(null);
  expect([asked.length, cards(), cards.loading, cards.error]).toEqual([2, undefined, false, '']);
});

it('leaves unchanged records as they are', async () => {
  await asked[0]!.answer([card(1), card(2)]);
  const [first, second] = cards()!;
  tell();
  await asked[1]!.answer([card(3), card(1), card(2, 'renamed')]);
  expect(cards()![1]).toBe(first);
  expect(cards()![2]).not.toBe(second);
  const list = cards();
  tell();
  await asked[2]!.answer([card(3), card(1), card(2, 'renamed')]);
  expect(cards()).toBe(list);
});

it('stops listening with its screen', () => {
  leave();
  expect(unsubscribe).toHaveBeenCalledTimes(1);
  window.dispatchEvent(new Event(EVENTS_RESUMED));
  expect(asked).toHaveLength(1);
});
