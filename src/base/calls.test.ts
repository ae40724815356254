import { expect, it } from 'vitest';
import { answerCall, takeLongAnswer } from './calls.ts';

it('drops the oldest answers that nobody fetches, never the newest', async () => {
  const handlers = { long: (length: number) => 'a'.repeat(length) };
  const places: string[] = [];
  for (const length of [90_000_000, 90_000_000, 90_000_000, 250_000_000]) {
    places.push(JSON.parse(await answerCall(handlers, { id: 1, channel: 'long', args: [length] })).resultAt);
  }
  expect(places.map((place) => takeLongAnswer(place)?.length)).toEqual([
    undefined,
    undefined,
    undefined,
    250_000_002,
  ]);
});
