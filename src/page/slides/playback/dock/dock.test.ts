import { expect, it } from 'vitest';
import { pressedSentence, sentenceAt } from './seek.ts';
import { stripMarkdownForSubtitle } from './subtitleText.ts';

it('finds the sentence under the pointer, also beyond the ends of the track', () => {
  const track = { left: 100, width: 200 };
  expect([0, 100, 199, 200, 299, 900].map((x) => sentenceAt(x, track, 20))).toEqual([0, 0, 9, 10, 19, 19]);
});

it('takes a press in another chapter for its beginning', () => {
  const chapters = [0, 5, 12].map((start, i) => ({ start, count: [5, 7, 3][i]!, title: '' }));
  expect([3, 7, 11, 14].map((sentence) => pressedSentence(sentence, 6, chapters))).toEqual([0, 7, 11, 12]);
});

it.each([
  ['- **重点**看[这里](https://a.test)', '重点看这里'],
  ['> 一句\n## 标题', '一句 标题'],
  ['`a_b` 和 ~~旧~~ *斜* ![图](x)', 'a b 和 旧 斜'],
  ['3 * 4 = 12', '3 * 4 = 12'],
])('shows %j as %j', (text, shown) => expect(stripMarkdownForSubtitle(text)).toBe(shown));
