/*
 * Runs made-up pages through `linesOf` and then `paragraphsOf`, and compares the text of the
 * paragraphs. Where a line ends matters as much as its words: one that leaves room for the next
 * word closes its paragraph. Each line stands 15 below the last, and an empty one yields no line
 * but leaves a step of 30.
 */
import { expect, it } from 'vitest';
import { linesOf } from './lines.ts';
import { paragraphsOf } from './paragraphs.ts';

/** Lines of letters of size 10, each with the place where it begins and the one where it ends. */
const page = (...lines: [text: string, left: number, right: number, size?: number][]) =>
  lines.map(([str, left, right, height = 10], at) => ({
    str,
    transform: [height, 0, 0, height, left, 700 - 15 * at],
    width: right - left,
    height,
    hasEOL: true,
    fontName: '',
  }));

// "Offer，" counts as 5 / 2 + 1 = 3.5 letters, so 170 + 35 passes the edge at 200 and the paragraph
// goes on; without its mark, 195 would end it. The equally short words end theirs because 30 is
// less than the 80 a line needs to go on. In the table, the blank of 100 is 10 sizes wide, far
// over `WIDE_GAP`, which keeps the head apart from its row.
it.each([
  [
    'Chinese, whose paragraphs are indented',
    page(
      ['光合作', 40, 200],
      ['用。它', 20, 200],
      ['在叶中。', 20, 60],
      ['二是呼', 40, 200],
      ['吸。', 20, 40],
    ),
    ['光合作用。它在叶中。', '二是呼吸。'],
  ],
  [
    'English, whose lines end where a word ends',
    page(
      ['Light is photo-', 20, 185],
      ['synthesis food', 20, 170],
      ['everywhere.', 20, 75],
      ['Next', 20, 40],
    ),
    ['Light is photosynthesis food everywhere.', 'Next'],
  ],
  [
    'Chinese with a foreign word, which takes its mark along',
    page(['等了很久才拿到', 20, 170], ['Offer，但', 20, 80], ['下一段写满了整行', 40, 200]),
    ['等了很久才拿到Offer，但', '下一段写满了整行'],
  ],
  [
    'Chinese with a bracket, which stands out at the beginning of its line',
    page(['这件事最早见于一本', 20, 200], ['《光》的序言，后来又', 13, 200], ['有人写过。', 20, 70]),
    ['这件事最早见于一本《光》的序言，后来又有人写过。'],
  ],
  ['a list of equally short words', page(['叶绿体', 20, 50], ['线粒体', 20, 50]), ['叶绿体', '线粒体']],
  [
    'a question and a list, whose items are equally long',
    page(
      ['产生的是哪一种（ ）', 20, 200],
      ['A. 氧气分子和水', 20, 200],
      ['B. 葡萄糖分子，', 20, 200],
      ['和另外两种', 20, 200],
      ['• 叶绿体有两层膜', 20, 200],
      ['• 线粒体有两层膜', 20, 200],
    ),
    [
      '产生的是哪一种（ ）',
      'A. 氧气分子和水',
      'B. 葡萄糖分子，和另外两种',
      '• 叶绿体有两层膜',
      '• 线粒体有两层膜',
    ],
  ],
  [
    'paragraphs with room between them',
    page(
      ['光照在叶子', 20, 200],
      ['上。叶子', 20, 200],
      ['', 20, 20],
      ['根吸水，', 20, 200],
      ['送上去。', 20, 60],
    ),
    ['光照在叶子上。叶子', '根吸水，送上去。'],
  ],
  [
    'a table of contents, whose lines all reach the end',
    page(['第一章 光 . . . . 3', 20, 200], ['第二章 糖 . . . . 5', 20, 200]),
    ['第一章 光 . . . . 3', '第二章 糖 . . . . 5'],
  ],
  [
    'a table, whose head is as wide as its rows',
    page(['场所和产物', 20, 200], ['基粒', 20, 60], [' ', 60, 160], ['氧气', 160, 200]).map((piece, at) =>
      at === 0 ? piece : { ...piece, transform: piece.transform.with(5, 685), hasEOL: at === 3 },
    ),
    ['场所和产物', '基粒 氧气'],
  ],
  [
    'a heading, a list and the text of another column',
    page(['光', 20, 200, 15], ['甲类', 20, 40], ['乙类', 20, 40], ['正文满', 20, 200], ['另一栏', 220, 400]),
    ['光', '甲类', '乙类', '正文满', '另一栏'],
  ],
])('makes paragraphs of the lines of %s', (_, pieces, expected) => {
  // No line here stands higher than the one before it, so even the other column is told by its
  // indent alone: (220 − 20) / 10 = 20 sizes.
  expect(paragraphsOf([linesOf(pieces)]).map(({ text }) => text)).toEqual(expected);
});

it('ends a sentence that a page has cut before the notes at the foot of that page', () => {
  // The step of 30 down to the note is more than 1.8 × 10, which with the raised number makes it a
  // note.
  const first = page(['叶子吸收阳光¹，再把它', 20, 200], ['', 20, 20], ['^1 也有不吸的。', 20, 100]);
  const second = page(['送给根。', 20, 60], ['根吸水。', 40, 80]);
  // The note waits until a new paragraph begins on the second page, so it comes between the
  // finished sentence and "根吸水。".
  expect(paragraphsOf([first, second].map((pieces) => linesOf(pieces))).map(({ text }) => text)).toEqual([
    '叶子吸收阳光¹，再把它送给根。',
    '^1 也有不吸的。',
    '根吸水。',
  ]);
});

it('ends a formula at the end of its page', () => {
  const pages = [
    page(['根吸水。', 20, 60], ['a = b + c + d', 90, 180]),
    page(['叶子吃光，', 20, 200], ['再造糖。', 20, 90]),
  ];
  // No mark ends the formula, so only its width can: as a column of its own it measures 90, less
  // than 0.8 × 180 = 144 of the next page's.
  expect(paragraphsOf(pages.map((pieces) => linesOf(pieces))).map(({ text }) => text)).toEqual([
    ...['根吸水。', 'a = b + c + d', '叶子吃光，再造糖。'],
  ]);
});
