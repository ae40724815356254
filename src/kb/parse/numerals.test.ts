import { expect, it } from 'vitest';
import { numeralOf } from './numerals.ts';

it.each([
  ['lowerLetter', 'a z aa'],
  ['upper-roman', 'I XXVI XXVII'],
  ['chineseCounting', '一 二十六 二十七'],
  ['decimalEnclosedCircle', '① 26 27'],
  ['unknown', '1 26 27'],
])('counts by %s', (form, numerals) => {
  expect([1, 26, 27].map((number) => numeralOf(number, form)).join(' ')).toBe(numerals);
});
