import { describe, expect, it } from 'vitest';
import { chunkDocument, documentTitle } from './chunkDocument.ts';
import { splitSectionPieces } from './pieces.ts';
import { isChapterHeading, selectSections, splitByChapterHeadings } from './sections.ts';
import { estimateTokens } from './tokens.ts';

const chunk = (text: string, fileType = 'txt') => chunkDocument({ text, fileType, docTitle: '书' });

it('joins small paragraphs to one passage', () => {
  const docTitle = documentTitle('report.final.txt');
  expect(chunkDocument({ text: '甲一。\n\n乙二。\n \n丙三。\n', fileType: 'txt', docTitle })).toEqual([
    {
      headingPath: 'report.final > 章节 1',
      content: '甲一。\n\n章节 2\n\n乙二。\n\n章节 3\n\n丙三。',
      tokenCount: 16,
    },
  ]);
  expect(chunk(' \n\n')).toEqual([]);
});

it.each([
  [249, ['书 > 第一章']],
  [250, ['书 > 第一章', '书 > 第二章']],
  [900, ['书 > 第一章', '书 > 第二章']],
])('keeps a section of %i tokens together, and by itself when it is long enough', (tokens, paths) => {
  const text = `第一章\n${'甲'.repeat(tokens)}\n\n第二章\n末`;
  expect(chunk(text).map(({ headingPath }) => headingPath)).toEqual(paths);
});

it('names the later passages of a long section after that section, not after the short one before it', () => {
  const text = `前言\n很短。\n\n第 1 章 光\n${'叶子吸收阳光。'.repeat(300)}`;
  expect(new Set(chunk(text).map(({ headingPath }) => headingPath))).toEqual(
    new Set(['书 > 前言', '书 > 第 1 章 光']),
  );
});

it('knows a Markdown passage by the headings above it', () => {
  const text = [
    '\ufeff开头',
    '# A ##',
    '```',
    '# 代码里的注释',
    '```',
    '## B',
    '乙',
    '#标签不是标题',
    '## C',
    '丙',
    '# D',
    '丁',
  ].join('\r\n');
  expect(selectSections({ text: text.slice(1) }, 'md')).toEqual([
    { headingPath: '', content: '开头' },
    { headingPath: 'A', content: '```\n# 代码里的注释\n```' },
    { headingPath: 'A > B', content: '乙\n#标签不是标题' },
    { headingPath: 'A > C', content: '丙' },
    { headingPath: 'D', content: '丁' },
  ]);
  expect(selectSections({ text: '# 只有标题' }, 'md')).toEqual([{ headingPath: '', content: '# 只有标题' }]);
});

describe('chapters of a plain text', () => {
  it.each([
    ['Chapter 12', true],
    ['  第十二章 光合作用 ', true],
    ['PREFACE', true],
    ['Prefaces', true],
    ['第2节', true],
    ['第 1 章 设有空格', true],
    ['前　言', true],
    ['第一百零五章', true],
    ['第三讲 价格', true],
    ['CHAPTER IV.', true],
    ['Appendix B', true],
    ['第一章。', false],
    ['Chapter three', false],
    ['第章', false],
    [`第一章${'长'.repeat(77)}`, false],
    ['', false],
  ])('takes %j for a heading: %s', (line, isHeading) => {
    expect(isChapterHeading(line)).toBe(isHeading);
  });

  it('begin at their headings; before the first one every paragraph is a chapter', () => {
    const text = '序一\r\n\r\n序二\r\n\r\n第一章\r\n甲\r\n\r\n乙\r\n\r\n第二章';
    expect(splitByChapterHeadings(text)).toEqual([
      { title: '章节 1', content: '序一' },
      { title: '章节 2', content: '序二' },
      { title: '第一章', content: '甲\n\n乙' },
      { title: '第二章', content: '' },
    ]);
  });
});

it('finds the chapters of a book by the titles in its table of contents', () => {
  const contents = ['目录', '光 …… 3', '1.1 叶子 …… 4', '糖 …… 9', '水 …… 12'];
  const text = [...contents, '前言', '写给谁。', '光', '叶子', '糖', '糖 9', '水'].join('\n\n');
  expect(splitByChapterHeadings(text)).toEqual([
    { title: '前言', content: '写给谁。' },
    { title: '光', content: '叶子' },
    { title: '糖', content: '糖 9' },
    { title: '水', content: '' },
  ]);
});

it.each([
  ['dots', '目录\n\n绪论……1\n第一章 光……3\n1.1 叶子……4\n第二章 糖……10'],
  [
    'indents',
    '目 录\n\n绪论\n第一章 光\n    1.1 叶子\n    1.2 为什么是绿的？\n第二章 糖\n\n表格清单\n\n1.1. 光的颜色',
  ],
])('leaves out a table of contents with %s, and nothing between it and the first chapter', (_, contents) => {
  const chapter = (title: string) =>
    `${title}\n\n目录\n\n1.1 叶子\n\n1.2 为什么是绿的？\n\n1.1 叶子\n\n叶子吸收阳光。`;
  const text = [
    '植物教程',
    contents,
    '绪论',
    '植物吃光。',
    chapter('第一章 光'),
    chapter('第二章 糖'),
    '目录结构',
    '见书后。',
  ];
  const chapters = splitByChapterHeadings(text.join('\n\n'));
  expect(chapters.map(({ title }) => title)).toEqual(['章节 1', '绪论', '第一章 光', '第二章 糖']);
  expect(chapters[1]!.content).toBe('植物吃光。');
  expect(chapters[3]!.content).toMatch(/^目录\n\n1\.1 叶子.+目录结构\n\n见书后。$/s);
});

it('keeps a section that is called like a table of contents', () => {
  const content = '文件有名字。\n\n目录\n\n单级的\n\n多级的\n\n目录里是文件。';
  expect(splitByChapterHeadings(`第三章 文件\n\n${content}`)).toEqual([{ title: '第三章 文件', content }]);
  expect(splitByChapterHeadings('目录\n\n文件有名字。')).toEqual([
    { title: '目录', content: '文件有名字。' },
  ]);
});

it('finds a table of contents that no heading announces, and another one behind the text', () => {
  const titles = ['光', '糖', '水'];
  const last = ['目录', '光 1', `2 ${'糖和'.repeat(40)}水 3`, '水 5'];
  const text = ['书名', ...titles, ...titles.flatMap((title) => [title, `${title}是什么。`]), ...last];
  expect(splitByChapterHeadings(text.join('\n\n')).slice(-3)).toEqual(
    titles.map((title) => ({ title, content: `${title}是什么。` })),
  );
});

it.each([
  ['a list in one paragraph', '植物教程\n\n-   光\n    -   叶子\n-   糖\n-   水'],
  [
    'the title of the book twice, and a name for itself',
    '植物教程\n\n作者\n\n植物教程\n\n光\n\n糖\n\n水\n\n目录',
  ],
])('finds a table of contents that has %s', (_, contents) => {
  const text = ['光', '叶子', '糖', '水'].map((title) => `${title}\n\n${title}是什么。`).join('\n\n');
  const chapters = splitByChapterHeadings(`${contents}\n\n${text}`);
  expect(chapters.slice(-3).map(({ title }) => title)).toEqual(['光', '糖', '水']);
  expect(JSON.stringify(chapters).match(/叶子|糖|水/g)).toHaveLength(6);
});

it('leaves out a table of contents that tells what each chapter is about', () => {
  const chapters = ['第一章 光', '第二章 糖', '第三章 水'];
  const contents = chapters.flatMap((title) => [title, `${title[4]}从哪里来`, `${title[4]}到哪里去`]);
  const text = chapters.flatMap((title) => [title, '叶子吸收阳光。']);
  expect(splitByChapterHeadings(['目录', ...contents, ...text].join('\n\n'))).toEqual(
    chapters.map((title) => ({ title, content: '叶子吸收阳光。' })),
  );
});

it('keeps all slides of a talk that lists its sections on each of them', () => {
  const titles = ['光', '糖', '水'];
  const points = Array.from({ length: 9 }, (_, at) => `要点 ${at}`);
  const slides = points.flatMap((point) => [...titles, point]);
  const text = splitByChapterHeadings(['王老师', ...titles, ...slides, '谢谢大家。'].join('\n\n')).map(
    ({ content }) => content,
  );
  expect(text.join('\n').match(/要点 \d/g)).toEqual(points);
});

it('takes no entry of a table of contents that is filled with dots for a title', () => {
  const text = ['目录', `摘要${'.'.repeat(99)}1 声明${'.'.repeat(99)}2`, '光 ꞏꞏꞏꞏꞏ 3', '糖 ⋅⋅⋅⋅⋅ 9'];
  const statement = `本人声明：${'这是我写的，'.repeat(40)}没有别人帮忙。`;
  const chapters = splitByChapterHeadings([...text, statement, '光', '叶子', '糖', '根'].join('\n\n'));
  expect(chapters).toEqual([
    { title: '章节 1', content: statement },
    { title: '光', content: '叶子' },
    { title: '糖', content: '根' },
  ]);
});

it('takes no line of a fixed width for a heading that is the beginning of a sentence', () => {
  const text =
    'Chapter 1\n\nChapter 3 describes how the water of the river\nmoves, and where it goes from there.';
  expect(splitByChapterHeadings(text)).toMatchObject([{ title: 'Chapter 1' }]);
});

it('finds the chapters of a book without blank lines', () => {
  const line = `　　${'长'.repeat(60)}。\n`;
  const book = `书名\n第一章 甲\n${line.repeat(100)}第二章 乙\n${line.repeat(100)}`;
  expect(splitByChapterHeadings(book).map(({ title }) => title)).toEqual([
    '章节 1',
    '第一章 甲',
    '第二章 乙',
  ]);
  const contents = '目录\n第一章 甲\n第二章 乙';
  expect(splitByChapterHeadings(contents)).toEqual([{ title: '目录', content: '第一章 甲\n第二章 乙' }]);
});

describe('a long section', () => {
  it('is cut inside a line only where nothing else helps', () => {
    expect(splitSectionPieces('a'.repeat(4000)).map(({ length }) => length)).toEqual([3597, 403]);
    const sentence = `圆周率是3.14。${'甲'.repeat(400)}。`;
    expect(splitSectionPieces(sentence.repeat(3)).join('').replaceAll('\n', '')).toBe(sentence.repeat(3));
  });

  it('repeats the header of a table in every part', () => {
    const header = '| 名称 | 值 |\n| --- | --- |';
    const rows = Array.from({ length: 40 }, (_, i) => `| 行${i} | ${'值'.repeat(40)} |`);
    const pieces = splitSectionPieces([header, ...rows].join('\n'));
    expect(pieces.length).toBeGreaterThan(1);
    expect(pieces.every((piece) => piece.startsWith(`${header}\n| 行`))).toBe(true);
    expect(pieces.flatMap((piece) => piece.split('\n').slice(2))).toEqual(rows);
  });

  it.each(['\n\n', '\n'])(
    'of paragraphs between %j gives passages that overlap at whole sentences',
    (between) => {
      const sentences = Array.from({ length: 200 }, (_, i) => `第${i}句讲的是${'光合作用'.repeat(5)}。`);
      const paragraphs = Array.from({ length: 20 }, (_, i) => sentences.slice(i * 10, i * 10 + 10).join(''));
      const chunks = chunk(`第一章\n${paragraphs.join(between)}`);
      expect(Math.max(...chunks.map(({ tokenCount }) => tokenCount))).toBeLessThanOrEqual(700);
      let next = 0;
      for (const { content } of chunks) {
        const numbers = content.match(/\d+(?=句)/g)!.map(Number);
        expect(numbers).toEqual(numbers.map((_, i) => numbers[0]! + i));
        // At most two sentences stand in both.
        expect([0, 1, 2, 3]).toContain(next - numbers[0]!);
        next = numbers.at(-1)! + 1;
      }
      expect(next).toBe(200);
    },
  );
});

// One careless pattern takes seconds for each of these, or hours.
it.each([
  ['a heading with blanks', `# a${' '.repeat(1e5)}b\n\n#${' '.repeat(1e5)}\n正文`],
  ['a table header', `|${'甲'.repeat(1e5)}|\n|-|\n${'|乙|\n'.repeat(2000)}`],
  ['a line of marks', `${'。'.repeat(1e5)}\n${'#'.repeat(1e5)}\n${'.'.repeat(1e5)}`],
  ['blank lines', `甲${'\n \t'.repeat(1e5)}乙`],
  ['emoji', '😀'.repeat(1e5)],
])('stays within what an embedding service takes for %s of 100,000 characters', (_, text) => {
  for (const fileType of ['md', 'txt']) {
    const chunks = chunk(text, fileType);
    expect(chunks.length).toBeGreaterThan(0);
    expect(Math.max(...chunks.map(({ content }) => content.length))).toBeLessThanOrEqual(8000);
  }
});

it('counts a Chinese character as a token and four others as one', () => {
  expect(['', 'abcd', 'abcde', '光合', '𠮷😀'].map(estimateTokens)).toEqual([0, 1, 2, 2, 2]);
});
