import { expect, it } from 'vitest';
import { coveredTitle, recallUnitTexts, splitRecallUnits } from './recallUnits.ts';

it.each([
  ['堆是树。根最大！', ['堆是树。', '根最大！']],
  ['等等……然后呢？！', ['等等……', '然后呢？！']],
  ['他说“好。”然后走了', ['他说“好。”', '然后走了']],
  ['Pi is 3.5. "Yes." No', ['Pi is 3.5.', '"Yes.', '" No']],
  ['- 一。二。\n## 三。四。\n2) 五', ['一。二。', '三。四。', '五']],
  ['> 引用。\n\n | a || b |\n|:-|-:|\n| | |', ['引用。', 'a b']],
  ['前\n```js\na。b\n\nc\n```\n后\n~~~\n末', ['前', 'a。b\n\nc', '后', '末']],
  ['', []],
])('%j', (text, units) => expect(recallUnitTexts(text)).toEqual(units));

it('masks the words of a unit, not the marks that close it', () => {
  const text = '  甲乙。” 丙\n| a | b |';
  expect(splitRecallUnits(text).map(({ start, end }) => text.slice(start, end))).toEqual([
    '甲乙',
    '丙',
    '| a | b |',
  ]);
});

it.each([
  ['链式地址：冲突的键排成一条链表', '链式地址'],
  ['TCP: 三次握手', 'TCP'],
  ['比例 3:2 的 std::map', '比例 3:2 的 std::map'],
  ['：', '：'],
])('the title %s is covered as %s', (title, covered) => expect(coveredTitle(title)).toBe(covered));
