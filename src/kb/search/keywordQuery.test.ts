import { expect, it } from 'vitest';
import { buildKeywordQuery, toLikePattern } from './keywordQuery.ts';

it.each([
  [
    '光合作用的原理和过程',
    '"光合作" OR "合作用" OR "作用的" OR "用的原" OR "的原理" OR "原理和" OR "理和过" OR "和过程"',
    [],
  ],
  ['叶绿体内膜系 叶 细胞', '"叶绿体内膜系"', ['细胞']],
  ['GPT-4o_mini gpt-4O_MINI and 42 of', '"GPT-4o_mini" OR "and"', []],
  // Chinese terms come first, so that no place is left for the English word.
  [
    'DNA 光合作用的原理和过程',
    '"光合作" OR "合作用" OR "作用的" OR "用的原" OR "的原理" OR "原理和" OR "理和过" OR "和过程"',
    [],
  ],
  ['甲乙 丙丁 戊己 庚辛 壬癸 子丑 寅卯 甲乙', '', ['甲乙', '丙丁', '戊己', '庚辛', '壬癸', '子丑']],
  ['2024 ?!', '', []],
])('asks the index for %s', (text, match, likeTerms) => {
  expect(buildKeywordQuery(text)).toEqual({ match, likeTerms });
});

it('finds a percent sign as itself', () => {
  expect(toLikePattern('100%_\\')).toBe('%100\\%\\_\\\\%');
});
