/*
 * Passes hand-placed pieces through the whole of `linesOf` and compares only the text of its
 * lines. Bases grow upwards, and the order of the tuples is that in which a program prints them,
 * which decides what `rowsOf` joins. The last piece also ends a line, as no base follows it.
 */
import { expect, it } from 'vitest';
import { linesOf } from './lines.ts';

/** Letters of size 10. But for a blank, a line ends where the next piece stands higher or lower. */
const read = (...pieces: [str: string, left: number, base: number, width: number, height?: number][]) =>
  linesOf(
    pieces.map(([str, left, base, width, height = 10], at) => ({
      str,
      transform: [height, 0, 0, height, left, base],
      width,
      height,
      hasEOL: str !== ' ' && base !== pieces[at + 1]?.[2],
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

it('reads a fraction of sums, which TeX hangs from above, with their limits, indices and accents', () => {
  const sum = (left: number, base: number): Parameters<typeof read> => [
    ['∑', left, base + 7.5, 10],
    ['n', left + 10, base + 5, 4, 7],
    ['i=1', left + 10, base - 3, 12, 7],
    ['x', left + 23, base, 6],
    ['2', left + 29, base + 4, 4, 7],
    ['i', left + 29, base - 3, 3, 7],
  ];
  // The accent ends at 84 and "y" begins at 78, a gap of −0.6 where −0.1 ends a half. `endOfHalf`
  // goes on only because 78 lies behind 79 − 5.
  const lines = read(
    ['b =', 20, 700, 18],
    ...sum(45, 707),
    ['ˆ', 79, 708, 5],
    ['y', 78, 707, 6],
    ...sum(50, 693),
    [', c', 90, 700, 10],
  );
  expect(lines).toEqual(['b =(∑^n_(i=1)x^2_iŷ)/(∑^n_(i=1)x^2_i), c']);
});

it('leaves a bracket that ends its line above the next one', () => {
  expect(read(['f', 20, 700, 5], ['(', 25, 700, 5], ['a', 20, 688, 6], [')', 26, 688, 5])).toEqual([
    'f(',
    'a)',
  ]);
});

it('reads the limits of a sum behind it, though browsers print the upper one first', () => {
  // "x" stands 12 above the lower limits, more than 0.6 × 10, so it begins a row though no line
  // has ended. `joinLimits` then takes the three rows between "s =" and "x" as limits, and puts
  // those below the middle, 700, first.
  const lines = read(
    ['s =', 20, 700, 18],
    ['n', 46, 712, 4, 7],
    ['∑', 40, 700, 16],
    ['i', 39, 688, 3, 7],
    ['=', 43, 688, 6, 7],
    ['1', 52, 688, 4, 7],
    [' ', 56, 688, 2],
    ['x', 58, 700, 6],
  );
  expect(lines).toEqual(['s =∑_(i=1)^nx']);
});

it('reads a formula that a browser has printed, with its halves close to each other and its exponents high', () => {
  // The exponent stands 7.5 above its letter, 0.75 of the size and just within the 0.8 that
  // `endOfHalf` allows a script.
  const lines = read(
    ['x =', 20, 700, 18],
    ['−b ± ', 42, 704.5, 26],
    ['√', 68, 710, 6],
    ['b', 74, 704.5, 6],
    ['2', 80, 712, 4, 8],
    ['− 4ac', 86, 704.5, 30],
    ['2a', 72, 694.5, 12],
  );
  expect(lines).toEqual(['x =(−b ± √b^2− 4ac)/(2a)']);
});

it('reads a bold letter once that is printed three times, and two equal ones beside each other', () => {
  const bold = ['甲', '一', '一'].flatMap((letter, at) =>
    [0, 0.2, 0.4].map((shift): Parameters<typeof read>[0] => [letter, 20 + 10 * at + shift, 700, 10]),
  );
  expect(read(...bold)).toEqual(['甲一一']);
  // The last of one letter and the first of the next can come in one piece.
  const joined = read(
    ['的甲', 10, 700, 20],
    ['甲', 20.2, 700, 10],
    ['甲乙', 20.4, 700, 19.8],
    ['乙', 30.4, 700, 10],
    ['乙。', 30.6, 700, 20],
  );
  expect(joined).toEqual(['的甲乙。']);
});

it('puts a formula into its hole also where an empty piece leads back to its line', () => {
  // The hole is 12 wide, more than 0.6 × 10. Only the empty piece steps back, from 42 to 31, so
  // without it `fillHoles` would find no start and leave "D" behind the sentence.
  const lines = read(
    ['设', 20, 700, 10],
    [' ', 30, 700, 12, 0],
    ['，求和。', 42, 700, 40],
    ['', 31, 700, 0, 0],
    ['D', 31, 700, 10],
  );
  expect(lines).toEqual(['设D，求和。']);
});

it('reads one column after the other also where their lines stand halfway between each other', () => {
  const column = (left: number, top: number, ...lines: string[]) =>
    lines.map((text, at): Parameters<typeof read>[0] => [text, left, top - 14 * at, 100]);
  // By height the lines alternate between the columns, each 7 below the last. That is within 0.9 ×
  // 10, so four of five count as halfway and `inPageOrder` keeps the printed order.
  expect(read(...column(20, 700, '甲', '乙', '丙'), ...column(140, 693, '丁', '戊'))).toEqual([
    ...['甲', '乙', '丙', '丁', '戊'],
  ]);
});
