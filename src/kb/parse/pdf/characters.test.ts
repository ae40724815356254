import { expect, it } from 'vitest';
import { plainCharacters, plainProgram } from './characters.ts';

it.each([
  ['第⼀章 光合作⽤的⾷物⻓度', '第一章 光合作用的食物长度'],
  ['递 链 把 光 能 变 成 化 学 能 。 The end', '递链把光能变成化学能。 The end'],
  ['阶段 场所 产物', '阶段 场所 产物'],
  ['前\0后', '前后'],
  ['3^‾x + ˆy', '3x̄ + ŷ'],
])('reads %j as %j', (text, plain) => {
  expect(plainCharacters(text)).toBe(plain);
});

it.each([
  ['cd ˜user && echo ”a’b” ˆ c', `cd ~user && echo "a'b" ^ c`],
  ['x = 1  # “⼀”的意思', 'x = 1  # “一”的意思'],
])('reads %j in a program as %j', (text, plain) => {
  expect(plainProgram(text)).toBe(plain);
});
