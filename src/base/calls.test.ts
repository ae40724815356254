import { expect, it } from 'vitest';
import { keepLongAnswer, takeLongAnswer } from './calls.ts';

it('drops the oldest answers that nobody fetches, never the newest', () => {
  const lengths = [90_000_000, 90_000_000, 90_000_000, 250_000_000];
  const places = lengths.map((length) => keepLongAnswer('a'.repeat(length)));
  const kept = [undefined, undefined, undefined, 250_000_000];
  expect(places.map((place) => takeLongAnswer(place)?.length)).toEqual(kept);
});
