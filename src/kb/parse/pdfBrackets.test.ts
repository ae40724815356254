import { expect, it } from 'vitest';
import { linesOf } from './pdfLines.ts';

/** Letters of size 10, as TeX sets them: each line of a formula ends where the next piece stands higher or lower. */
const read = (...pieces: [str: string, left: number, base: number, width: number, height?: number][]) =>
  linesOf(
    pieces.map(([str, left, base, width, height = 10], at) => ({
      str,
      transform: [height, 0, 0, height, left, base],
      width,
      height,
      hasEOL: base !== pieces[at + 1]?.[2],
      fontName: /[()]/.test(str) ? 'high' : 'letters',
    })),
  ).map(({ text }) => text);

it('keeps a fraction in high brackets on its line, with the exponent behind them', () => {
  const lines = read(
    ['y =', 20, 700, 18],
    ['(', 40, 713, 7],
    ['a', 48, 708, 6],
    ['b', 48, 692, 6],
    [')', 55, 713, 7],
    ['2', 62, 711, 4, 7],
    ['+ c', 70, 700, 20],
  );
  expect(lines).toEqual(['y =(a/b)^2+ c']);
});

it('leaves a bracket that ends its line above the next one', () => {
  expect(read(['f', 20, 700, 5], ['(', 25, 700, 5], ['a', 20, 688, 6], [')', 26, 688, 5])).toEqual([
    'f(',
    'a)',
  ]);
});
