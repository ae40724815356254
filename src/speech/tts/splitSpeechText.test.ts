import { expect, test } from 'vitest';
import { speechWeight, splitSpeechText } from './splitSpeechText.ts';

const lengths = (pieces: string[]) => pieces.map((piece) => [...piece].length);

test.each([
  ['Chinese without marks', '水'.repeat(200), speechWeight, [150, 50]],
  ['a mark within reach', `${'水'.repeat(99)}。${'水'.repeat(100)}`, speechWeight, [100, 100]],
  ['letters', 'a'.repeat(700), undefined, [300, 300, 100]],
  [
    'a strong mark before a later weak one',
    `${'a'.repeat(9)}\n${'a'.repeat(280)},${'a'.repeat(20)}`,
    undefined,
    [10, 281, 20],
  ],
  ['a space, where there is no mark', `${'a'.repeat(99)} ${'a'.repeat(299)}`, undefined, [100, 299]],
  ['a mark only at the very beginning', `。${'a'.repeat(400)}`, undefined, [300, 101]],
  ['characters of two units', '😀'.repeat(301), undefined, [300, 1]],
  ['nothing', '', undefined, []],
])('cuts %s', (_, text, weigh, expected) => {
  const pieces = splitSpeechText(text, 300, weigh);
  expect(lengths(pieces)).toEqual(expected);
  expect(pieces.join('')).toBe(text);
});
