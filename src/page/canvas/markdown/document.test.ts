/*
 * Lays out short Markdown texts at chosen widths and compares the lines, block sizes, x positions
 * and reveal ranges with exact numbers. Those numbers hold only because useSquareFont fixes the
 * glyph widths before the first test. The diagram tests also install a renderer and fill the
 * diagram cache, which later layouts read, so they render first, lay out again afterwards, and use
 * a diagram text of their own.
 */
import { beforeAll, describe, expect, it } from 'vitest';
import { renderDiagram } from '../../diagrams/cache.ts';
import { setDiagramRenderer } from '../../diagrams/renderer.ts';
import { useSquareFont } from '../text/measurer.fixture.ts';
import { layoutMarkdownDocument } from './document.ts';
import type { MarkdownLayout } from './model.ts';
import { MD_COLORS, MD_FONT_BOLD, MD_FONT_NORMAL } from './style.ts';

beforeAll(useSquareFont);

/** Body text is 12.5 wide for each Chinese character: 8 of them fill 100. */
const texts = (markdown: string, width = 600) =>
  layoutMarkdownDocument(markdown, width).lineBoxes.map((line) => line.text);
const indents = (layout: MarkdownLayout) => layout.lineBoxes.map((line) => line.boxes[0]?.x);

describe('text', () => {
  // An array with a single string is expected, so the test also fails when each escape becomes a
  // box of its own.
  it('shows escaped characters and keeps the text around them in one piece', () => {
    const [line] = layoutMarkdownDocument('5 \\* 3 和 \\(x\\)', 600).lineBoxes;
    expect(line?.boxes.map((box) => box.text)).toEqual(['5 * 3 和 (x)']);
  });

  it('fills each line with a long text, and moves a short span whole to the next line', () => {
    expect(texts('一二三四五六七八九十', 100)).toEqual(['一二三四五六七八', '九十']);
    // Six characters take 75 and the bold three 37.5 more, 112.5 in all, so the bold text moves
    // down whole and leaves 25 empty.
    expect(texts('一二三四五六**七八九**十', 100)).toEqual(['一二三四五六', '七八九十']);
    // The bold part has 9 characters, 112.5 wide, and would fit on a line of its own. It is long
    // enough to be cut all the same: 5 of them fill the 62.5 left on the first line.
    const long = '一二三四五六七**八九十一二三四五六**七八九十一二三四五六七八九';
    expect(texts(long, 150)).toEqual(['一二三四五六七八九十一二', '三四五六七八九十一二三四', '五六七八九']);
    expect(texts('一二三四`npm run build --watch`五', 160)).toEqual(['一二三四npm run build ', '--watch五']);
  });

  // Eight characters fill a line. In the first case the comma would begin the second line, so 八
  // goes down with it, although the two stand in different spans. The last case holds nothing but
  // closing marks, so the rule gives way and the line is simply filled.
  it.each([
    ['**一二三四五六七八**，九', ['一二三四五六七', '八，九']],
    ['一二三四五**六七八**：九十一二三四五六七八', ['一二三四五', '六七八：九十一二', '三四五六七八']],
    ['一二三四**五**，六七八九十', ['一二三四五，', '六七八九十']],
    ['一二三四（**五六七八九**）十', ['一二三四', '（五六七八九）十']],
    ['一二三四五六七`.a()`', ['一二三四五六七', '.a()']],
    ['一二三四五六七八，九十', ['一二三四五六七', '八，九十']],
    ['一二三四五六七（八九）', ['一二三四五六七', '（八九）']],
    ['！！！！！！！！！！', ['！！！！！！！！', '！！']],
  ])('%s: no line begins with a closing mark or ends with an opening one', (markdown, lines) =>
    expect(texts(markdown, 100)).toEqual(lines),
  );

  // A number keeps its comma, point and percent sign. The 24 letters of the last case are longer
  // than a whole line, so 8 of them start beside the Chinese text and the other 16 follow.
  it.each([
    ['利润等于 400 − 1600r 元', ['利润等于 400 − ', '1600r 元']],
    ['一二三四五六七12,500.75%八', ['一二三四五六七', '12,500.75%八']],
    ['一二三四五六七H₂O八', ['一二三四五六七', 'H₂O八']],
    ['一二三四abcdefghijklmnopqrstuvwx', ['一二三四abcdefgh', 'ijklmnopqrstuvwx']],
  ])('%s: words and numbers stay whole while they fit on a line', (markdown, lines) =>
    expect(texts(markdown, 100)).toEqual(lines),
  );

  it('never cuts an emoji', () => {
    const lines = texts('👩‍🚀'.repeat(200), 100);
    expect(lines.length).toBeGreaterThan(10);
    expect(lines.join('')).toBe('👩‍🚀'.repeat(200));
    // The emoji is several code points held together by a joiner, so a cut inside it would leave a
    // remainder here.
    for (const line of lines) expect(line.replaceAll('👩‍🚀', '')).toBe('');
  });

  it('colours bold body text, but not bold text in a heading', () => {
    const look = (markdown: string) => {
      const span = layoutMarkdownDocument(markdown, 600).lineBoxes[0]?.boxes[0];
      return { font: span?.font, color: span?.color };
    };
    expect(look('**粗**')).toEqual({ font: MD_FONT_BOLD, color: MD_COLORS.emphasis });
    expect(look('# **粗**')).toEqual({ font: MD_FONT_BOLD, color: MD_COLORS.heading });
    expect(look('~~删~~')).toEqual({ font: MD_FONT_NORMAL, color: MD_COLORS.muted });
  });

  // The sum of margins and line heights. Two paragraphs come to 62, not to 2 × 29 = 58, so the
  // height of a text cannot be added up from its paragraphs laid out alone.
  it.each([
    ['', 0],
    ['---', 28],
    ['字', 29],
    ['# 字', 41],
    ['一\n\n二', 62],
  ])('%j is %d high', (markdown, height) => {
    expect(layoutMarkdownDocument(markdown, 600).totalHeight).toBe(height);
  });
});

describe('lists', () => {
  // A list that starts at 0 is numbered from 1, a second paragraph gets no marker, and a nested
  // list that opens an item shares the line of its bullet.
  it.each([
    ['3. 甲\n4. 乙', ['3. 甲', '4. 乙']],
    ['0. 甲\n1. 乙', ['1. 甲', '2. 乙']],
    ['- 甲\n\n  乙', ['• 甲', '乙']],
    ['- 1. 甲\n- 2. 乙\n  3. 丙', ['• 1. 甲', '• 2. 乙', '3. 丙']],
  ])('%j', (markdown, lines) => expect(texts(markdown)).toEqual(lines));

  it('begins a long text beside its marker, and leaves it alone before a word that does not fit there', () => {
    // The text starts at 28.5, so five characters end at 91 and a sixth would end at 103.5, past
    // the width of 100.
    expect(texts('- 一二三四五六七八九', 100)).toEqual(['• 一二三四五', '六七八九']);
    expect(texts('- abcdefghijklmnopqrst', 100)[0]).toBe('• ');
  });

  it('takes pictures, tables and quotations inside an item along with it', () => {
    const inner = '![](a.png#10x10)\n\n  |甲|\n  |-|\n  |乙|\n\n  > 引';
    const { blocks } = layoutMarkdownDocument(`- 项\n\n  ${inner}`, 600);
    // The same table and quotation outside a list: the differences below then measure the item's
    // shift alone, whatever insets the two have themselves.
    const outer = layoutMarkdownDocument('|甲|\n|-|\n|乙|\n\n> 引', 600).blocks;
    const grid = (list: typeof blocks) => list.find((block) => block.tableGrid)?.tableGrid?.indent ?? 0;
    const quote = (list: typeof blocks) => list.find((block) => block.isBlockquote)?.blockquoteIndent ?? 0;
    expect(grid(blocks) - grid(outer)).toBe(24);
    expect(quote(blocks) - quote(outer)).toBe(24);
    // 12.5 past the 16 at which the marker itself begins.
    expect(blocks.find((block) => block.image)?.image?.indent).toBe(28.5);
  });
});

// A line breaker that takes nothing when nothing fits would loop forever here. Pictures keep a
// width of at least 1 because fitIntoBox never lets its room fall below that.
it('comes to an end where deep lists leave no room', () => {
  const inner = (depth: number) => `${'  '.repeat(depth)}- 一二三四 ![](a.png)`;
  const markdown = `${Array.from({ length: 15 }, (_, depth) => inner(depth)).join('\n')}\n${'- '.repeat(15)}甲\n\n${'> '.repeat(12)}|甲|乙|\n${'> '.repeat(12)}|-|-|`;
  const { blocks, totalHeight } = layoutMarkdownDocument(markdown, 186);
  expect(totalHeight).toBeGreaterThan(15 * 21);
  for (const { image } of blocks) expect(image?.width ?? 1).toBeGreaterThanOrEqual(1);
});

describe('pictures', () => {
  // The width is fitted first: 800 × 200 halves to 400 × 100. Then the height: 400 comes down to
  // 180, and the width to 100 × 180 / 400 = 45. An address without a size falls back on the
  // defaults.
  it.each([
    ['a.png#800x200', 400, 100],
    ['a.png#100x400', 45, 180],
    ['a.png', 240, 180],
  ])('%s at width 400 is %d × %d', (url, width, height) => {
    const { blocks } = layoutMarkdownDocument(`前![](${url})后`, 400);
    // The picture splits its paragraph into three blocks, and its own block has no lines.
    expect(blocks.map((block) => block.lines.length)).toEqual([1, 0, 1]);
    expect(blocks[1]?.image).toMatchObject({ width, height });
  });
});

describe('tables', () => {
  const table = '|甲|乙乙乙乙乙乙乙乙|丙丙丙丙丙丙丙丙丙丙丙丙|\n|-|:-:|-:|\n|一|二|三|';

  it('keeps natural widths, then shares the room, then gives up the grid', () => {
    const widthAt = (width: number) => layoutMarkdownDocument(table, width).blocks[0]?.tableGrid?.width;
    // 100 and 150 are the 8 and 12 characters of the wide headers. The total of 322 fits into 600
    // but not into 260, where the columns have to share the room.
    expect(widthAt(600)).toBe(25 - 1 + 100 + 150 + 48);
    expect(widthAt(260)).toBe(252);
    expect(widthAt(110)).toBeUndefined();
    expect(texts(table, 125)[0]).toContain('甲  |  ');
  });

  it('aligns cells of one line', () => {
    const { lineBoxes } = layoutMarkdownDocument(table, 600);
    // lineBox makes no box for a span without text, so the second and third boxes are taken as the
    // second and third cells.
    const [, center, right] = lineBoxes[1]!.boxes;
    const [, head, last] = lineBoxes[0]!.boxes;
    expect(center!.x + center!.width / 2).toBe(head!.x + head!.width / 2);
    expect(right!.x + right!.width).toBe(last!.x + last!.width);
  });
});

describe('what the narration can light', () => {
  const ranges = (markdown: string, width: number) =>
    layoutMarkdownDocument(markdown, width).blocks.flatMap((block) => block.reveal ?? []);

  it('has a phrase in one piece where a line was cut inside it', () => {
    // The line is cut after 八 and not at a blank, so the next one is a continuation and is joined
    // without a space.
    expect(ranges('一二三四五六七八九十', 100)[0]?.text).toBe('一二三四五六七八九十');
    expect(ranges('|甲|乙|\n|-|-|\n|一|一二三四五六七八九十|', 140)[1]?.text).toBe('一一二三四五六七八九十');
  });

  it('is a drawing or a program line by line, however its lines are broken', () => {
    expect(ranges('```\n┌─┐\n└─┘\n```', 300)).toEqual([
      { from: 0, text: '┌─┐' },
      { from: 1, text: '└─┘' },
    ]);
    // `from` counts laid-out lines, while `text` is the whole source line. The first statement
    // breaks into two lines, so the second range starts at 2.
    expect(ranges('```js\nlet ab = cdefgh;\nab++;\n```', 82)).toEqual([
      { from: 0, text: 'let ab = cdefgh;' },
      { from: 2, text: 'ab++;' },
    ]);
  });
});

describe('code and diagrams', () => {
  it('breaks long code after an operator, a comma or a blank', () => {
    // 10 characters of 6 fit beside the paddings.
    const lines = layoutMarkdownDocument('```js\nlet ab = cdefgh;\n\nabcdefghijkl\n```', 82).blocks[0]!.lines;
    // The first line could hold "let ab = c", but the cut goes back to the blank before c. An
    // empty source line becomes one blank, and a word with no place to break is cut after 10
    // characters.
    expect(lines.map((line) => line.spans.map((span) => span.text).join(''))).toEqual([
      'let ab = ',
      'cdefgh;',
      ' ',
      'abcdefghij',
      'kl',
    ]);
    // Only "kl" continues a word: "cdefgh;" follows a piece that ended on a blank, and each source
    // line starts afresh.
    expect(lines.map((line) => line.continuation)).toEqual([false, false, false, false, true]);
  });

  it('keeps the columns of a drawing with Chinese text, and shrinks a wide one', () => {
    const { lineBoxes } = layoutMarkdownDocument('```\n┌──────┐\n│ 中文 │\n└──────┘\n```', 300);
    const rights = lineBoxes.map((line) => line.boxes.at(-1)!.x + line.boxes.at(-1)!.width);
    expect(new Set(rights).size).toBe(1);
    // The 60 columns are pressed into 240, so each is 4 wide.
    const wide = layoutMarkdownDocument(`\`\`\`box\n${'+'.repeat(60)}\n\`\`\``, 248).lineBoxes[0];
    expect(wide).toMatchObject({ height: 16, boxes: [{ width: 240 }] });
  });

  it('keeps room for a diagram, takes its size when it is drawn, and shows its text when that fails', async () => {
    setDiagramRenderer({
      async render(id, code) {
        if (code === 'graph broken') throw new Error('Parse error');
        return { svg: `<svg id="${id}" width="960" height="1680"/>`, diagramType: 'graph' };
      },
    });
    // Laid out anew on each call, because a layout takes the diagram's size from the cache at the
    // moment it is made.
    const block = () => layoutMarkdownDocument('```mermaid\ngraph tall\n```', 496).blocks[0]!;
    expect(block().diagram).toMatchObject({ width: 480, height: 140 });
    await renderDiagram('graph tall');
    // 960 × 1680 becomes 480 × 840 to fit the width, then 240 × 420 to fit the height.
    expect(block().diagram).toMatchObject({ width: 240, height: 420 });
    // The rejection is swallowed, as only the remembered error matters: it makes fenceBlocks fall
    // back to a code block.
    await renderDiagram('graph broken').catch(() => {});
    expect(texts('```mermaid\ngraph broken\n```')).toEqual(['graph broken']);
  });

  it('draws what is too wide for a card on a phone from top to bottom', async () => {
    setDiagramRenderer({
      render: async (id, code) => ({
        svg: `<svg id="${id}" ${code.includes('LR') ? 'width="1000" height="50"' : 'width="100" height="500"'}/>`,
        diagramType: 'graph',
      }),
    });
    await renderDiagram('graph LR');
    const drawn = (width: number) =>
      layoutMarkdownDocument('```mermaid\ngraph LR\n```', width).blocks[0]!.diagram;
    // At this width the drawing, 1000 wide, would shrink to less than a quarter, so the downward
    // version is chosen.
    expect(drawn(236)).toMatchObject({ code: 'graph TB' });
    expect(drawn(600)).toMatchObject({ code: 'graph LR' });
  });
});

it('puts lists and code at their insets', () => {
  expect(indents(layoutMarkdownDocument('- 甲\n\n> 乙\n\n```\nx\n```', 600))).toEqual([16, 12, 8]);
});
