import { expect, test } from 'vitest';
import { onlyGoesOn } from './occasion.ts';

test.each([
  ['', true],
  ['好的，我懂了，请继续往下讲吧！', true],
  ['听明白了，请接着讲。', true],
  ['跳过这道题，继续', true],
  ['OK, go on', true],
  ['？？', false],
  ['没听懂', false],
  ['继续，不过我没学过编程', false],
  ['讲一下链表', false],
])('"%s" says no more than "go on": %s', (words, expected) => {
  expect(onlyGoesOn(words)).toBe(expected);
});
