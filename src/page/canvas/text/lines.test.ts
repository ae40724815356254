import { describe, expect, it } from 'vitest';
import { layoutTextLines, prepareCardText } from './lines.ts';
import { useSquareFont } from './measurer.fixture.ts';
import { measureTextWidth, setTextMeasurer } from './width.ts';

const FONT = '10px sans-serif';

function broken(text: string, width: number): string[] {
  useSquareFont();
  return layoutTextLines(prepareCardText(text, FONT), width, 20).lines.map((line) => line.text);
}

describe('titles and summaries break', () => {
  it.each([
    ['between Chinese characters', '一二三四五六七', 30, ['一二三', '四五六', '七']],
    ['never before closing marks', '一二三，四五六。', 30, ['一二', '三，四', '五六。']],
    ['never after opening marks', '一二（三四）五六', 30, ['一二', '（三', '四）五', '六']],
    ['around whole words and numbers', '学习 GPU 用 3.14 倍', 40, ['学习 GPU', '用 3.14', '倍']],
    ['inside a word that is longer than a line', 'abcdefghij klm', 20, ['abcd', 'efgh', 'ij', 'klm']],
    ['nowhere when all fits', '一二三', 30, ['一二三']],
    ['a line feed as a blank', '一\n二  三 ', 40, ['一 二 三']],
    ['not at all without text', ' \n', 40, []],
    ['around symbols in Chinese text', '甲→乙→丙丁', 20, ['甲→', '乙→', '丙丁']],
    ['after a hyphen, and not in names with signs', 'real-time C++', 30, ['real-', 'time', 'C++']],
    ['between words that no blank parts', 'ยินดีที่ได้รู้จัก', 40, ['ยินดีที่', 'ได้', 'รู้จัก']],
    ['inside a word with accents that is longer than a line', 'éééééééé', 20, ['éééé', 'éééé']],
  ])('%s', (_, text, width, lines) => expect(broken(text, width)).toEqual(lines));

  it('between emoji, never inside one', () => {
    const family = '👨‍👩‍👧';
    const lines = broken(family.repeat(9), 120);
    expect(lines.length).toBeGreaterThan(1);
    for (const line of lines) expect(line.replaceAll(family, '')).toBe('');
  });
});

it('measures marks that stand side by side as one text', () => {
  setTextMeasurer((text) => (text === '。）' ? 15 : text.length * 10));
  expect(measureTextWidth('好。）', FONT)).toBe(25);
});

it.each(['a', '，', '（', 'é', 'a-'])('measures ten thousand times %j piece by piece', (text) => {
  let longest = 0;
  setTextMeasurer((word) => {
    longest = Math.max(longest, word.length);
    return word.length * 10;
  });
  const { lines } = layoutTextLines(prepareCardText(text.repeat(10_000), FONT), 240, 20);
  expect(lines.map((line) => line.text).join('')).toBe(text.repeat(10_000));
  // The browser's time grows with the square of what it measures at once.
  expect(longest).toBeLessThan(1000);
});
