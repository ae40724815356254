/*
 * Checks how programs in a PDF come through the building of lines and paragraphs. `page` turns
 * strings into placed pieces of text, and `textsOf` sends them through `linesOf` and
 * `paragraphsOf`, so that fonts, distances and indents decide together. Programs must come out
 * between fences with their blanks kept, and prose without them.
 */
import { expect, it } from 'vitest';
import { FixedFonts } from './fonts.ts';
import { linesOf } from './lines.ts';
import { paragraphsOf } from './paragraphs.ts';

const LETTER = 6;

/** Lines of size 10. Those of a program lie between bars, behind which the rest is in the font of the text. */
function page(margin: number, ...lines: string[]) {
  return lines.flatMap((line, at) => {
    const [before = '', program = '', behind = ''] = line.split('|');
    // `$` gives 0 for a line without a program, where -1 would move it left of the margin.
    const indent = program.search(/\S|$/);
    const pieces = [
      { str: before, width: 10 * before.length, fontName: 'text' },
      { str: program.trimStart(), width: LETTER * program.trimStart().length, fontName: 'fixed' },
      { str: behind, width: 10 * behind.replaceAll(' ', '').length, fontName: 'text' },
    ].filter(({ str }) => str !== '');
    // With margin 50, four blanks put `# ` at 50 + 6 * 4 = 74 and the Chinese piece behind it at
    // 86.
    let left = margin + LETTER * indent;
    return pieces.map((piece, place) => {
      // An empty string yields no piece but still takes its 15 units, so the next line stands 30
      // lower and a blank line is expected there.
      const transform = [10, 0, 0, 10, left, 700 - 15 * at];
      left += piece.width;
      return { ...piece, transform, height: 10, hasEOL: place === pieces.length - 1 };
    });
  });
}

function textsOf(...pages: ReturnType<typeof page>[]): string[] {
  const fonts = new FixedFonts();
  return paragraphsOf(pages.map((pieces) => linesOf(pieces, fonts))).map(({ text }) => text);
}

it('keeps the lines and indents of a program, also over the end of a page with another margin', () => {
  const first = page(
    50,
    '下面的函数按正负分类，调用时给它一个数：',
    '|def classify(x):|',
    '|    # |先 看大的',
    '|    if x > 0:|',
    '|        print(x)|',
    '',
    '|    else:|',
  );
  // Indents count from each page's own margin: `return` stands at 70 + 48 = 118, which is 8
  // letters in, but from 50 it would be 11.
  const second = page(
    70,
    '|        return None|',
    '再看一个例子，它只有一行。',
    '|classify(3)|',
    '以后还会用到它。',
  );
  expect(textsOf(first, second)).toEqual([
    '下面的函数按正负分类，调用时给它一个数：',
    '```\ndef classify(x):\n    # 先看大的\n    if x > 0:\n        print(x)\n\n    else:\n        return None\n```',
    '再看一个例子，它只有一行。',
    '```\nclassify(3)\n```',
    '以后还会用到它。',
  ]);
});

it('begins a program with its first line, also in Chinese or alone at the end of a page', () => {
  const commented = page(
    50,
    '下面的函数按正负分类，调用时给它一个数：',
    '# 先看大的',
    '|def classify(x):|',
    '|    if x > 0:|',
    '|        print(x)|',
    '再看一个例子，它试一试。',
    '|try:|',
  );
  const second = page(50, '|    classify(3)|', '再看两个命令。', '|echo $1|');
  // Its first line ends in a Chinese full stop, so `closeLines` lets nothing go on from the page
  // before, and `echo` stays alone.
  const third = page(50, '|sed -i FROM TO| 换掉一些词。', '它在每台电脑上都有。');
  expect(textsOf(commented, second, third).filter((text) => text.startsWith('```'))).toEqual([
    '```\n# 先看大的\ndef classify(x):\n    if x > 0:\n        print(x)\n```',
    '```\ntry:\n    classify(3)\n```',
    '```\necho $1\n```',
  ]);
});

it('keeps a program whole whose Chinese words are in a font with higher lines', () => {
  const lines = ['def main():', '    # |先看大的', '    # |再看小的。', '    print(1)', 'main()'];
  const pieces = page(50, ...lines.map((line) => `|${line}|`));
  // The steps become 19, 19, 15 and 15. That is more than 1.2 times the usual 15, but below the
  // 1.3 times, 19.5, allowed where neither line is a sentence.
  const lowered = pieces.map((piece) => {
    const at = (700 - piece.transform[5]!) / 15;
    return { ...piece, transform: piece.transform.with(5, 700 - 15 * at - 4 * Math.min(2, at)) };
  });
  expect(textsOf(lowered)).toEqual([
    '```\ndef main():\n    # 先看大的\n    # 再看小的。\n    print(1)\nmain()\n```',
  ]);
});

it('takes names within sentences, and a typewritten story, for no program', () => {
  const sentence = page(
    50,
    '先看这几个命令，它们在每台电脑上都有，常用的是|ls|、',
    '|readlink(1)|和|basename(1)|',
    '这三个都能用。',
  );
  expect(textsOf(sentence)).toHaveLength(2);
  // Font and spacing fit a program here, so only the wording, judged by `isProgramText`, can keep
  // the fences away.
  const story = page(50, '|The leaves eat light.|', '|They send sugar down.|', '|Roots drink the rain.|');
  expect(textsOf(story).join(' ')).not.toContain('```');
});
