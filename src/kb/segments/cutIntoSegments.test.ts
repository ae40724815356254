import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { useTemporaryFolder } from '../library.fixture.ts';
import { docxOf, epubOf, type PrintedLine, pdfOf, wordParagraph } from '../parse/documents.fixture.ts';
import { readDocument } from '../parse/readDocument.ts';
import { cutIntoSegments } from './cutIntoSegments.ts';

const folder = useTemporaryFolder();

/** Numbered sentences show whether any is missing, doubled or out of place. */
const sentences = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, i) => `第${from + i}句说叶子怎样吃光。`).join('');

type Paragraph = [text: string, heading?: 'heading'];
const LAST = 124;
const bookWith = (...titles: string[]): Paragraph[] => [
  ['植物教程'],
  ['编写组'],
  ['前言', 'heading'],
  [sentences(1, 4)],
  ['目　录', 'heading'],
  ...titles.map((title, at): Paragraph => [`${title} ........ ${at + 3}`]),
  [titles[0]!, 'heading'],
  [sentences(5, 24)],
  [sentences(25, 44)],
  [titles[1]!, 'heading'],
  // Too short for a lesson.
  [sentences(45, 46)],
  [titles[2]!, 'heading'],
  [sentences(47, 84)],
  ['附录 A', 'heading'],
  [sentences(85, LAST)],
  ['索引', 'heading'],
  ['叶子 3, 5'],
  ['光 4'],
];

/** Lines of 20 letters, with the head of the chapter and the page's number above them. */
function print(paragraphs: Paragraph[]): string {
  const lines: PrintedLine[] = paragraphs.flatMap(([text, heading]) =>
    heading ? { text, y: 0, size: 14 } : text.match(/.{1,20}/g)!.map((line) => ({ text: line, y: 0 })),
  );
  const pages = Array.from({ length: Math.ceil(lines.length / 12) }, (_, page): PrintedLine[] => {
    const text = lines.slice(page * 12, page * 12 + 12).map((line, at) => ({ ...line, y: 700 - 15 * at }));
    const head = [`第 1 章 光　　植物教程`, '第 2 章 糖　　植物教程'][page >> 2] ?? '植物教程';
    return [{ text: head, y: 740 }, { text: String(page + 1), x: 440, y: 740 }, ...text];
  });
  return pdfOf(pages);
}

const files: Record<string, (paragraphs: Paragraph[]) => string | Uint8Array> = {
  txt: (paragraphs) => paragraphs.map(([text]) => text).join('\r\n\r\n'),
  pdf: print,
  docx: (paragraphs) =>
    docxOf(paragraphs.map(([text, heading]) => wordParagraph(text, heading && '1')).join('')),
  epub: (paragraphs) => {
    const chapters: string[] = [''];
    for (const [text, heading] of paragraphs) {
      if (heading) chapters.push(`<body><h1>${text}</h1>`);
      else chapters[chapters.length - 1] += `<p>${text}</p>`;
    }
    const names = chapters.map((_, at) => `${at}.xhtml`);
    return epubOf(Object.fromEntries(names.map((name, at) => [name, chapters[at]!])), names);
  },
};

async function segmentsOf(kind: string, content: string | Uint8Array) {
  const path = join(folder(), `植物.v2.${kind}`);
  writeFileSync(path, content);
  return cutIntoSegments(await readDocument(path, kind), kind, `植物.v2.${kind}`);
}

describe.each([
  ['numbered chapters', ['第 1 章 光', '第 2 章 糖', '第 3 章 水']],
  ['plain titles', ['光的旅行', '糖的用处', '水的来路']],
])('a book with %s', (_, titles) => {
  it.each(Object.keys(files))('gives all of its text as %s, without contents and index', async (kind) => {
    const segments = await segmentsOf(kind, files[kind]!(bookWith(...titles)));
    expect(segments.map(({ title }) => title)).toEqual([titles[0], titles[2], '附录 A']);
    const text = segments
      .map(({ content }) => content)
      .join('\n')
      .replace(/\s/g, '');
    expect(text.match(/第\d+句/g)).toEqual(Array.from({ length: LAST }, (_, i) => `第${i + 1}句`));
    expect(text).not.toMatch(/编写组|\.\.\.|植物教程|叶子3/);
  });
});

it.each([
  ['a file for each section', ['a', 'b', 'c', 'd', 'e', 'f']],
  ['a file for each part', ['a#1', 'a#2', 'a#3', 'd#4', 'd#5', 'd#6']],
  ['a file for each part, to which all of its entries lead', ['a', 'a', 'a', 'd', 'd', 'd']],
  ['all entries leading to the first file', ['a', 'b', 'c', 'd', 'e', 'f'], 'aaaaaa'],
])(
  'cuts a book at the chapters of its table of contents, with %s',
  async (_, places, leads: ArrayLike<string> = places) => {
    const titles = ['第一部分', '光的旅行', '在叶子里', '第二部分', '糖的用处', '在根里'];
    const link = (at: number, below = '') =>
      `<li><a href="${leads[at]!.replace(/#|$/, '.xhtml$&')}">${titles[at]}</a><ol>${below}</ol></li>`;
    const files: Record<string, string> = {};
    for (const [at, place] of places.entries()) {
      const name = `${place[0]}.xhtml`;
      const text = at % 3 === 0 ? '' : sentences(at * 40, at * 40 + 39);
      files[name] = `${files[name] ?? '<body>'}<h2 id="${place.slice(2)}">${titles[at]}</h2><p>${text}</p>`;
    }
    const nav = `<nav epub:type="toc"><ol>${link(0, link(1, link(2)))}${link(3, link(4, link(5)))}</ol></nav>`;
    const item = '<item id="nav" href="nav.xhtml" properties="nav"/>';
    const segments = await segmentsOf(
      'epub',
      epubOf({ ...files, 'nav.xhtml': nav }, Object.keys(files), item),
    );
    expect(segments.map(({ title }) => title)).toEqual(['光的旅行', '糖的用处']);
    expect(segments[1]!.content).toMatch(
      /^第二部分\s+糖的用处\s+第160句.*第199句.*\s+在根里\s+第200句.*第239句/,
    );
  },
);

it('finds the chapters of a book whose table of contents lists all links', async () => {
  const link = (place: string, title: string) =>
    `<p><a href="${place.replace(/#|$/, '.xhtml$&')}">${title}</a></p>`;
  const text = (title: string, from: number) => `<body>${title}<p>${sentences(from, from + 39)}</p>`;
  const listed = link('b', '1.1 叶子') + link('c', '1.2 气孔') + link('d#2', '习题');
  const files = {
    'title.xhtml': `<body><p>植物教程</p><p>${'这本书是送给你的。'.repeat(40)}</p>`,
    'list.xhtml': `<body>${link('a', '第一章 光')}${listed}${link('d', '第二章 糖')}`,
    'a.xhtml': `<body><h1>第一章 光</h1>${listed}`,
    'b.xhtml': text('<h2>1.1 叶子</h2>', 1),
    'c.xhtml': text('<h2>1.2 气孔</h2>', 41),
    'd.xhtml': text('<h1>第二章 糖</h1>', 81),
    'e.xhtml': '<body><p id="1">1 糖是甜的。</p><p id="2">2 水不甜。</p>',
  };
  const links = [
    link('a', `第一章 光${'1.1 叶子 1.2 气孔 '.repeat(9)}`),
    ...[link('d', '第二章 糖'), link('e#1', '1'), link('e#2', '2'), link('b#0', '↩︎')],
  ];
  const nav = '<item id="nav" href="nav.xhtml" properties="nav"/>';
  const spine = [
    'title.xhtml',
    'list.xhtml',
    'a.xhtml',
    'b.xhtml',
    'c.xhtml',
    'd.xhtml',
    'd.xhtml#2',
    'e.xhtml',
  ];
  const contents = `<nav epub:type="toc">${links.join('')}</nav>`;
  const segments = await segmentsOf('epub', epubOf({ ...files, 'nav.xhtml': contents }, spine, nav));
  expect(segments.map(({ title }) => title)).toEqual(['第一章 光', '第二章 糖']);
  const all = segments.map(({ content }) => content).join('\n');
  expect(all.match(/第\d+句/g)).toEqual(Array.from({ length: 120 }, (_, i) => `第${i + 1}句`));
  expect(all).toMatch(/^植物教程\s.*1 糖是甜的。\s+2 水不甜。$/s);
});

const cut = (text: string, fileType = 'txt') =>
  cutIntoSegments({ text }, fileType, `植物.v2.${fileType}`).map(
    ({ title, content }) => `${title}|${content.length}`,
  );
const lines = (count: number, length: number, joint = '\n\n') =>
  Array.from({ length: count }, () => `${'文'.repeat(length - 1)}。`).join(joint);

it.each([
  [
    'a paper, whose introduction is the last heading that is known',
    `摘要\n\n${lines(3, 50)}\n\n引言\n\n${lines(4, 99)}\n\n1 相关工作\n\n${lines(9, 99)}`,
    ['植物.v2|1483'],
  ],
  [
    'chapters whose number stands above their title',
    `第 1 章\n\n光\n\n${lines(4, 99)}\n\nChapter 2\n\n${lines(4, 99)}`,
    ['第 1 章 光|402', 'Chapter 2|402'],
  ],
  [
    'a text with the marks of pages',
    `第一章\n${lines(4, 99)}\n\f  第二章\n${lines(4, 99)}`,
    ['第一章|402', '第二章|402'],
  ],
  ['an essay', lines(40, 200), ['植物.v2|8078']],
  [
    'a text longer than a segment',
    lines(101, 2000).slice(0, -1900),
    ['植物.v2|80078', '植物.v2（2）|80078', '植物.v2（3）|40140'],
  ],
  [
    'chapters without blank lines',
    `书名\n第一章 光\n${lines(120, 99, '\n')}\n第二章\n${lines(4, 99, '\n')}`,
    ['第一章 光|11999', '第二章|399'],
  ],
  ['a text without blank lines', lines(100, 999, '\n'), ['植物.v2|80078', '植物.v2（2）|20018']],
  ['a text in a single line', lines(100, 999, ''), ['植物.v2|79926', '植物.v2（2）|19980']],
  [
    'a preface of many pages',
    `前言\n${lines(50, 99)}\n\n第一章\n${lines(60, 99)}`,
    ['前言|5048', '第一章|6058'],
  ],
  [
    'a chapter about indexes',
    `第一章\n${lines(4, 99)}\n\n索引\n${'查得快。'.repeat(99)}`,
    ['第一章|402', '索引|396'],
  ],
  ['next to nothing', `第一章\n${lines(2, 99)}`, []],
])('cuts %s', (_, text, expected) => {
  expect(cut(text)).toEqual(expected);
});

it('gives long chapters a lesson for each section, with the name of its chapter where its own says little', () => {
  const chapter = (title: string) =>
    `${title}\n\n第一节 根\n\n${lines(300, 99)}\n\n第二节 叶\n\n${lines(300, 99)}`;
  expect(cut(['第一章 水', '第二章 光'].map(chapter).join('\n\n'))).toEqual([
    '第一章 水 · 第一节 根|30314',
    '第一章 水 · 第二节 叶|30298',
    '第二章 光 · 第一节 根|30314',
    '第二章 光 · 第二节 叶|30298',
  ]);
});

it('keeps a program whole where a chapter is cut', () => {
  const program = `\`\`\`\n${Array.from({ length: 99 }, () => `if x:\n\n    y = ${'1'.repeat(40)}`).join('\n')}\n\`\`\``;
  const parts = cutIntoSegments(
    { text: `第一章\n\n${lines(39, 2000)}\n\n${program}\n\n${lines(9, 99)}` },
    'txt',
    'a.txt',
  );
  expect(parts.map(({ content }) => content.includes(program))).toEqual([false, true]);
});

it('keeps Markdown whole, whatever its headings, or cuts it at one when it is too long', () => {
  const section = (title: string) => `# ${title}\n\n${lines(30, 999)}`;
  const book = ['光', '糖', '水'].map(section).join('\n\n## 练习\n\n');
  expect(cut(book, 'md')).toEqual(['植物.v2|60082', '植物.v2（2）|30033']);
  expect(cut(`# 光\n\n${lines(4, 99)}\n\n第二章\n\n乙`, 'md')).toEqual(['植物.v2|415']);
  const [chapter] = cutIntoSegments({ text: `前\n# 光 \n${lines(4, 99)}` }, 'md', '.md');
  expect(chapter!.title).toBe('光');
});

it('keeps the first section of a talk, though its few points are no sentences', () => {
  const chapters = [
    { title: '引入', content: '叶子\n\n阳光' },
    { title: '光反应', content: sentences(1, 40) },
  ];
  const [lesson, ...others] = cutIntoSegments({ text: '', chapters }, 'pdf', '讲座.pdf');
  expect(others).toEqual([]);
  expect(lesson).toEqual({
    title: '光反应',
    content: `引入\n\n叶子\n\n阳光\n\n光反应\n\n${sentences(1, 40)}`,
  });
});

it('goes on with a chapter whose title stands at the head of each page', () => {
  const page = (title: string) => `${title}\n${'文'.repeat(299)}。`;
  const text = [
    ...['第一部 光', '第一章 光反应', '第一节 水 3', '第一章 光反应 4', '第一节 水 5', '第二节 氧 …… 6'],
    ...['第一章 光反应', '第二节 氧 7', '第二部 糖', '第一章 光反应', 'Chapter 2', 'Chapter 3 Sugar 12'],
    ...['Chapter 3 Sugar 14', '附录 1', '附录 2', '第四章 水', '第四章 水　　植物教程 15'],
  ].map(page);
  expect(cut(text.join('\n\n'))).toEqual([
    '第一部 光|300',
    '第一部 光 · 第一章 光反应|2129',
    '第二部 糖|300',
    '第二部 糖 · 第一章 光反应|300',
    'Chapter 2|300',
    'Chapter 3 Sugar 12|601',
    '附录 1|300',
    '附录 2|300',
    '第四章 水|601',
  ]);
});
