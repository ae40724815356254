import { expect, test } from 'vitest';
import { onlyGoesOn, wantsToSkip } from './occasion.ts';

test.each([
  ['', true],
  ['好的，我懂了，请继续往下讲吧！', true],
  ['听明白了，请接着讲。', true],
  ['跳过这道题，继续', true],
  ['OK, go on', true],
  ['下一段', true],
  ['？？', false],
  ['没听懂', false],
  ['继续，不过我没学过编程', false],
  ['讲一下链表', false],
])('"%s" says no more than "go on": %s', (words, expected) => {
  expect(onlyGoesOn(words)).toBe(expected);
});

test.each([
  ['我会了，跳过第 3 段', true],
  ['这个我上一课就会了', true],
  ['这部分不用讲了，我会。', true],
  ['I know this already', true],
  ['这些我早就学会了', true],
  ['前两步我都会，讲第三步', true],
  ['学会了，继续', false],
  ['我会再想一想', false],
  ['有机会了解一下例子就好了', false],
  ['我没学过化学，也没有学过物理', false],
  ['学不会了', false],
  ['别跳过细节，慢慢讲', false],
  ['你刚才跳过了一步', false],
  ['高中学过一点，但都忘了', false],
  ['可以跳过吗？', false],
])('"%s" asks to leave out what is known: %s', (words, expected) => {
  expect(wantsToSkip(words)).toBe(expected);
});
