import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { useTemporaryFolder } from '../library.fixture.ts';
import { docxOf, epubOf, type PrintedLine, pdfOf, wordParagraph } from './documents.fixture.ts';
import { readDocument } from './readDocument.ts';

const folder = useTemporaryFolder();
const sample = (name: string) => join(import.meta.dirname, 'samples', name);

const CHAPTERS = ['第一章 光合作用', '第二章 呼吸作用', '第三章 蒸腾作用'];

it('reads a Word file with its headings, and each row of a table on a line', async () => {
  const { text, titles } = await readDocument(sample('notes.docx'), 'docx');
  expect(text).toContain('\n\n第一章 光合作用\n\n光合作用是绿色植物利用光能，');
  expect(text).toContain('\n\n阶段 场所 产物 \n光反应 类囊体膜 ATP、NADPH、氧气 \n');
  expect(titles).toEqual(CHAPTERS);
});

it('puts the notes of a Word file behind the paragraphs that name them', async () => {
  const path = join(folder(), 'a.docx');
  const reference = '<w:r><w:footnoteReference w:id="7"/></w:r>';
  const body = `<w:p><w:r><w:t>叶子吸收阳光</w:t></w:r>${reference}<w:r><w:t>。</w:t></w:r></w:p>`;
  const notes = `<w:footnotes><w:footnote w:id="7">${wordParagraph('也有不吸的。')}</w:footnote></w:footnotes>`;
  writeFileSync(path, docxOf(body + wordParagraph('根吸水。'), { 'word/footnotes.xml': notes }));
  expect((await readDocument(path, 'docx')).text).toBe('叶子吸收阳光¹。\n\n¹ 也有不吸的。\n\n根吸水。');
});

it('keeps the lines and blanks of a program in a Word file, also in a frame', async () => {
  const path = join(folder(), 'a.docx');
  const line = (text: string) =>
    `<w:p><w:r><w:rPr><w:rFonts w:ascii="Consolas"/></w:rPr><w:t xml:space="preserve">${text}</w:t></w:r></w:p>`;
  const program = ['if x:', '    print(x)', '', 'else:', '    pass'].map(line).join('');
  const said = '叶子吸收阳光。'.repeat(20);
  const frame = `<w:tbl><w:tr><w:tc>${program}</w:tc></w:tr></w:tbl>`;
  const formula = '<w:p><m:oMath><m:r><m:t>a=b</m:t></m:r></m:oMath></w:p>';
  writeFileSync(
    path,
    docxOf([said, said].map((text) => wordParagraph(text)).join(program) + frame + formula),
  );
  const shown = '```\nif x:\n    print(x)\n\nelse:\n    pass\n```';
  expect((await readDocument(path, 'docx')).text).toBe([said, shown, said, shown, 'a=b'].join('\n\n'));
});

it('counts the items of a Word file, each list as it says', async () => {
  const path = join(folder(), 'a.docx');
  const level = (depth: number, form: string, text: string) =>
    `<w:lvl w:ilvl="${depth}"><w:start w:val="1"/><w:numFmt w:val="${form}"/><w:lvlText w:val="${text}"/></w:lvl>`;
  const levels =
    level(0, 'chineseCounting', '%1、') + level(1, 'decimal', '%1.%2)') + level(2, 'bullet', '•');
  const list = (id: number, firsts = '') =>
    `<w:num w:numId="${id}"><w:abstractNumId w:val="0"/>${firsts}</w:num>`;
  const anew = [0, 1].map(
    (depth) => `<w:lvlOverride w:ilvl="${depth}"><w:startOverride w:val="4"/></w:lvlOverride>`,
  );
  const numbering = `<w:numbering><w:abstractNum w:abstractNumId="0">${levels}</w:abstractNum>${list(1)}${list(2, anew.join(''))}</w:numbering>`;
  const item = (text: string, id: number, depth = 0, style = '') =>
    wordParagraph(text, style).replace(
      '</w:pPr>',
      `<w:numPr><w:ilvl w:val="${depth}"/><w:numId w:val="${id}"/></w:numPr>$&`,
    );
  const cells = ['', '雨'].map((text) => `<w:tc>${item(text, 1)}</w:tc>`).join('');
  const body = [
    ...[item('光', 1), item('冷', 1, 1), item('热', 1, 1), item('点', 1, 2), item('水', 1), item('雪', 1, 1)],
    ...[item('糖', 2), item('甜', 2, 1), item('根', 2), item('标题', 2, 0, '1'), item('无', 0)],
    `<w:tbl><w:tr>${cells}</w:tr></w:tbl>`,
  ];
  writeFileSync(path, docxOf(body.join(''), { 'word/numbering.xml': numbering }));
  expect((await readDocument(path, 'docx')).text.split('\n\n')).toEqual([
    ...['一、光', '   一.1) 冷', '   一.2) 热', '点', '二、水', '   二.1) 雪'],
    ...['四、糖', '   四.4) 甜', '五、根', '标题', '无', '七、 八、雨'],
  ]);
});

it('takes bold lines of a Word file for its headings when it marks none', async () => {
  const path = join(folder(), 'a.docx');
  const bold = (text: string) => `<w:p><w:r><w:rPr><w:b/></w:rPr><w:t>${text}</w:t></w:r></w:p>`;
  const text = wordParagraph('叶子吸收阳光。'.repeat(200));
  writeFileSync(
    path,
    docxOf([bold('光的旅行'), text, bold('1.1 叶子'), text, bold('糖的用处'), text].join('')),
  );
  expect((await readDocument(path, 'docx')).titles).toEqual(['光的旅行', '糖的用处']);
});

it('keeps what the formulas of Word and of web pages mean, and leaves out their tables of contents', async () => {
  const word = join(folder(), 'a.docx');
  const m = (name: string, ...inside: string[]) => `<m:${name}>${inside.join('')}</m:${name}>`;
  const t = (text: string) => `<m:r><m:t>${text}</m:t></m:r>`;
  const square = (text: string) => m('sSup', m('e', t(text)), m('sup', t('2')));
  const half = m('f', m('num', t('1')), m('den', t('a+b')));
  const raised =
    '<w:p><w:r><w:t>10</w:t></w:r><w:r><w:rPr><w:vertAlign w:val="superscript"/></w:rPr><w:t>9</w:t></w:r></w:p>';
  writeFileSync(
    word,
    docxOf(
      [
        wordParagraph('光 …… 1', 't'),
        wordParagraph('光', 'mine'),
        `<w:p>${m('oMath', t('O'), m('d', m('e', square('n'))), t('='), half)}</w:p>`,
        wordParagraph('糖', '1'),
        raised,
      ].join(''),
    ),
  );
  expect(await readDocument(word, 'docx')).toEqual({
    text: '光\n\nO(n^2)=1/(a+b)\n\n糖\n\n10⁹',
    titles: ['光', '糖'],
  });

  const book = join(folder(), 'a.epub');
  const math =
    '<math><semantics><mrow><mi>O</mi><mo>(</mo><msup><mi>n</mi><mn>2</mn></msup><mo>)</mo></mrow><annotation>O(n^2)</annotation></semantics></math>';
  const files = {
    'nav.xhtml': '<body><h1>书</h1><nav epub:type="toc"><a href="a.xhtml">光</a></nav></body>',
    'toc.xhtml': '<body><p><a href="a.xhtml">光</a></p></body>',
    'a.xhtml': `<body><p>${math}，10<sup>9</sup> 年<sup><a href="#1">1</a></sup></p></body>`,
  };
  const nav = '<item id="nav" href="nav.xhtml" properties="nav"/><itemref idref="nav"/>';
  const guide = '<guide><reference type="toc" href="toc.xhtml"/></guide>';
  writeFileSync(book, epubOf(files, ['toc.xhtml', 'a.xhtml'], nav, guide));
  const content = 'O(n^2)，10⁹ 年¹';
  expect(await readDocument(book, 'epub')).toEqual({ text: content, chapters: [{ title: '光', content }] });
});

it('counts the items of a book as its style sheets say', async () => {
  const path = join(folder(), 'a.epub');
  const list = (name: string) => `<ol class="${name}"><li>光</li><li>水</li></ol>`;
  const files = {
    'a.css':
      'ol { margin: 0; list-style: none }\n@media all { p, ol.letters { list-style-type: lower-alpha } }',
    'b.css': '.steps{list-style-type:decimal}',
    'a.xhtml': `<body>${list('plain')}${list('big letters')}${list('steps')}</body>`,
  };
  const sheets = ['a.css', 'b.css', 'lost.css'].map((name) => `<item href="${name}" media-type="text/css"/>`);
  writeFileSync(path, epubOf(files, ['a.xhtml'], sheets.join('')));
  expect((await readDocument(path, 'epub')).text).toBe('光\n水\na. 光\nb. 水\n1. 光\n2. 水');
});

it.each(['epub', 'mobi'])(
  'reads the chapters of an %s book with the titles of its contents',
  async (type) => {
    const { text, chapters = [] } = await readDocument(sample(`notes.${type}`), type);
    expect(chapters.slice(1).map(({ title }) => title)).toEqual(CHAPTERS);
    expect(chapters.at(-1)!.content).toContain('水分以水蒸气的形式从叶片的气孔散失。');
    expect(text).toBe(chapters.map(({ content }) => content).join('\n\n'));
  },
);

it('reads the paragraphs of a page one column after the other', async () => {
  const { text } = await readDocument(sample('columns.pdf'), 'pdf');
  expect(text).toMatch(
    /^第一章 引论\n\n光合作用.+二氧化碳和水合成有机物.+来自水。\n\n第二章 光反应\n\n色素吸收光能.+速率下降。$/,
  );
});

/** One line below the other, from the top of the text on. */
const printed = (...lines: string[]): PrintedLine[] => lines.map((text, at) => ({ text, y: 700 - 15 * at }));
const pdf = (...pages: PrintedLine[][]) => readPdf(pdfOf(pages));
const readPdf = (content: string) => {
  const path = join(folder(), 'a.pdf');
  writeFileSync(path, content);
  return readDocument(path, 'pdf');
};

it('joins the lines of an item, which stand below its words, and ends it where a line stands below its mark', async () => {
  const { text } = await pdf([
    { text: '•', x: 50, y: 700 },
    { text: '叶子吸收阳光，把水和空气变成糖，再把它拿到根', x: 70, y: 700 },
    { text: '里。根从土里吸水，送给叶子，叶子又用它造出糖。', x: 70, y: 685 },
    { text: '糖是植物的食物，也是我们的食物。', x: 50, y: 670 },
  ]);
  expect(text.split('\n')).toEqual([
    '• 叶子吸收阳光，把水和空气变成糖，再把它拿到根里。根从土里吸水，送给叶子，叶子又用它造出糖。',
    '糖是植物的食物，也是我们的食物。',
  ]);
});

it('leaves out the heads of pages, and joins the sentences that a page has cut', async () => {
  const head = (title: string, number: number): PrintedLine[] => [
    { text: title, y: 750 },
    { text: String(number), x: 240, y: 750 },
  ];
  const { text } = await pdf(
    [...printed('叶子吸收阳光，把水和空气变成糖，再把它拿到'), { text: '12', x: 150, y: 50 }],
    [
      ...head('第一章 光', 13),
      ...printed('Offer，也就是根里。根从土里吸水，送给叶子，叶子', '又用它造糖。', '第二章 糖'),
    ],
    [...head('植物', 14), ...printed('糖是植物的食物。')],
    [...head('第二章 糖', 15), ...printed('它也是我们的食物。')],
  );
  expect(text.split('\n\n')).toEqual([
    '叶子吸收阳光，把水和空气变成糖，再把它拿到Offer，也就是根里。根从土里吸水，送给叶子，叶子又用它造糖。',
    '第二章 糖',
    '糖是植物的食物。',
    '它也是我们的食物。',
  ]);
});

it.each([
  ['the section', (title: string) => title.toUpperCase()],
  [
    'the chapter and the section',
    (title: string) => `CHAPTER 1. 植物 ${title.replace(' ', '. ').toUpperCase()}`,
  ],
])('leaves out heads that name %s which begins on their page', async (_, headOf) => {
  const sections = ['1 光', '2 Sugar', '3 水是什么？', '4 空气'];
  const pages = sections.map((title, page) => [
    { text: headOf(title), x: 300, y: 750, size: 6 },
    ...printed('叶子吸收阳光，把水和空气变成糖，再把它拿到根里。', '根从土里吸水。'),
    { text: title, y: 655 - 15 * page },
    { text: '叶子又用它造糖，一部分存在根里。', y: 625 - 15 * page },
  ]);
  pages[0]!.push({ text: 'Chapter 1', y: 500 }, { text: '植物', y: 470 });
  const pictures = sections.map(() => []);
  const { text } = await pdf(...pages, ...pictures);
  expect(text.match(/^(?:\d|CHAPTER) .+/gm)).toEqual(sections);
});

it('reads the slides of a talk once, without the lines at their edge', async () => {
  const slide = (number: number, ...lines: string[]): PrintedLine[] => [
    ...printed(...lines),
    { text: '王老师', y: 20, size: 6 },
    { text: `${number} / 3`, x: 400, y: 20, size: 6 },
  ];
  const { text } = await pdf(
    slide(1, '光合作用', '叶子吸收阳光，把水和空气变成糖。'),
    slide(2, '呼吸作用', '根从土里吸水，送给叶子。'),
    slide(2, '呼吸作用', '根从土里吸水，送给叶子。', '叶子又用它造糖，一部分存在根里。'),
    slide(3, '蒸腾作用', '多余的水从叶子里散出去。'),
  );
  expect(text.match(/.作用/g)).toHaveLength(3);
  expect(text.match(/根从土里/g)).toHaveLength(1);
  expect(text).not.toMatch(/王老师|\d/);
});

it('keeps the titles of slides, which an agenda lists and the next slides repeat', async () => {
  const titles = ['光合作用', '呼吸作用', '蒸腾作用'];
  const slide = (title: string, ...lines: string[]): PrintedLine[] => [
    { text: title, y: 350, size: 16 },
    ...printed(...lines).map((line) => ({ ...line, y: line.y - 400 })),
  ];
  const slides = titles.flatMap((title) => [
    slide(title, `${title}的第一点。`, '说完了。'),
    slide(title, `${title}的另一点。`, '也说完了。'),
  ]);
  const { text } = await readPdf(pdfOf([slide('目录', ...titles), ...slides], [], [600, 400]));
  expect(text.match(/^..作用$/gm)).toEqual([...titles, ...titles.flatMap((title) => [title, title])]);
});

it('cuts a talk where its sections begin, whatever its slides are called, and leaves out the lists of all sections', async () => {
  const sections = ['极限', '导数', '小结'];
  const names = [
    ['数列的极限', '小结'],
    ['导数', '小结'],
    ['回顾', '习题'],
  ];
  const slides = names
    .flat()
    .map((name): PrintedLine[] => [
      ...sections.map((title, place): PrintedLine => ({ text: title, x: 400, y: 750 - 12 * place, size: 6 })),
      { text: name, y: 740, size: 16 },
      { text: `${name}说明了什么`, y: 600 },
    ]);
  const { chapters } = await readPdf(pdfOf(slides, sections, [900, 800], [0, 2, 4]));
  expect(chapters).toEqual(
    sections.map((title, at) => ({
      title,
      content: names[at]!.flatMap((name) => [name, `${name}说明了什么`]).join('\n\n'),
    })),
  );
});

it('cuts a talk without such a list where it shows the one on its slides again', async () => {
  const slide = (...lines: string[]) => lines.map((text, at): PrintedLine => ({ text, y: 740 - 60 * at }));
  const agenda = slide('目录', '光反应', '暗反应');
  const slides = [slide('植物'), agenda, slide('导言'), agenda, slide('光', '叶绿体'), agenda, slide('糖')];
  const { chapters } = await readPdf(
    pdfOf([...slides, slide('谢谢大家，欢迎提问。'.repeat(5))], [], [900, 800]),
  );
  expect(chapters).toEqual([
    { title: '光反应', content: '植物\n\n导言\n\n光\n\n叶绿体' },
    { title: '暗反应', content: `糖\n\n${'谢谢大家，欢迎提问。'.repeat(5)}` },
  ]);
});

it('finds the chapters of a book in landscape format in the middle of its pages', async () => {
  const text = Array.from({ length: 45 }, (_, i) => `第${i}句说叶子怎样吸收阳光，又怎样把水和空气变成糖。`);
  const pages = ['光', '糖'].map((title) => printed(...text.slice(0, 20), '', title, '', ...text.slice(20)));
  const { titles, chapters } = await readPdf(pdfOf(pages, ['光', '糖'], [900, 800]));
  expect({ titles, chapters }).toEqual({ titles: ['光', '糖'], chapters: [] });
});

it('finds the headings of a PDF by their larger letters, and tells which pages have no text', async () => {
  const lines = printed(
    ...Array.from({ length: 40 }, (_, i) => `第${i}句说叶子怎样吸收阳光，又怎样把水和空气变成糖。`),
  );
  const chapter = (title: string): PrintedLine[] => [{ text: title, y: 740, size: 14 }, ...lines];
  const { titles, notice } = await pdf(
    chapter('光的旅行'),
    [],
    chapter('糖的用处'),
    [],
    [],
    [],
    chapter('水的来路'),
  );
  expect(titles).toEqual(['光的旅行', '糖的用处', '水的来路']);
  expect(notice).toBe('第 4–6 页没有文字，可能是扫描的图片');
});

it('takes the author of a talk for none of its chapters', async () => {
  const title = [
    { text: '光的旅行', y: 300, size: 20 },
    { text: '王老师', y: 200, size: 16 },
  ];
  const points = Array.from({ length: 100 }, (_, i) => `第${i}点说叶子怎样吸收阳光，又怎样造糖`);
  const { titles } = await pdf(
    title,
    printed(...points.slice(0, 40)),
    printed(...points.slice(40, 80)),
    printed(...points.slice(80)),
  );
  expect(titles).toEqual(['光的旅行']);
});

it('calls the chapters that a PDF lists as they stand in its text', async () => {
  const text = printed(
    ...Array.from({ length: 40 }, (_, i) => `第${i}句说叶子怎样吸收阳光，又怎样把水和空气变成糖。`),
  );
  const pages = ['1 光与 CO2', '2 糖'].map((title) => [...text, { text: title, y: 740 }]);
  const { titles } = await readPdf(pdfOf(pages, ['光与二氧化碳', '糖']));
  expect(titles).toEqual(['1 光与 CO2', '2 糖']);
});

it('finds a chapter in the column where its title stands', async () => {
  const column = (x: number, ...lines: string[]) => printed(...lines).map((line) => ({ ...line, x }));
  const text = Array.from({ length: 45 }, (_, i) => `第${i}句说叶子怎样吃光，又怎样造糖。`);
  const pages = ['1 光', '2 糖'].map((title, at) => [
    ...column(50, `[${at}] 王老师`, ...text),
    ...column(300, ...text.slice(0, 9), '', title, '', ...text.slice(12)),
  ]);
  const { titles } = await readPdf(pdfOf(pages, ['光', '糖']));
  expect(titles).toEqual(['1 光', '2 糖']);
});

it('calls a chapter as the PDF lists it where number and title are printed in capitals on several lines', async () => {
  const chapter = (...heading: string[]) => [
    ...heading.map((text, at): PrintedLine => ({ text, y: 758 - 15 * at, size: 14 })),
    ...printed(
      ...Array.from({ length: 45 }, (_, i) => `第${i}句说叶子怎样吸收阳光，又怎样把水和空气变成糖。`),
    ),
  ];
  const listed = ['Light', 'Sugar and Water'];
  const pages = [chapter('CHAPTER', 'ONE', 'LIGHT'), chapter('CHAPTER', 'TWO', 'SUGAR AND', 'WATER')];
  const { titles, text } = await readPdf(pdfOf(pages, listed));
  expect(titles).toEqual(listed);
  expect(text.match(/^[A-Z].*/gim)).toEqual(listed);
});

it('keeps the headings that stand at the top of their pages, though their numbers grow with those', async () => {
  const page = (number: number) => [
    { text: `第 ${number} 节`, y: 750 },
    ...printed('叶子吸收阳光，把水和空气变成糖。', '根从土里吸水，送给叶子。'),
  ];
  const { text } = await pdf(page(1), page(2), page(3));
  expect(text.match(/第 \d 节/g)).toEqual(['第 1 节', '第 2 节', '第 3 节']);
});

it('reads what stands smaller and higher or lower beside a letter as a formula', async () => {
  const small = (text: string, x: number, y: number): PrintedLine => ({ text, x, y, size: 7 });
  const { text } = await pdf([
    { text: '设三倍的平方是', y: 700 },
    { text: '3β', x: 120, y: 700 },
    small('2', 140, 704),
    { text: '，平均值是', x: 147, y: 700 },
    { text: '¯', x: 198, y: 702 },
    { text: 'x', x: 197, y: 700 },
    small('i+1', 207, 698),
    { text: '，它的一半是 ', x: 228, y: 700 },
    small('1', 300, 704),
    small('2', 300, 696),
    { text: '。总和是 ', x: 307, y: 700 },
    { text: '∑', x: 352, y: 700 },
    small('n', 354, 712),
    small('i=1', 347, 688),
    { text: 'x。植物用光把水和空气变成糖。', x: 368, y: 700 },
  ]);
  expect(text).toBe(
    '设三倍的平方是3β^2，平均值是x̄_(i+1)，它的一半是 1/2。总和是 ∑_(i=1)^nx。植物用光把水和空气变成糖。',
  );
});

it('reads the halves of a fraction as such, and a square behind a high bracket', async () => {
  const { text } = await pdf([
    { text: '每小时走的路是 ', y: 700 },
    { text: '10', x: 130, y: 707 },
    { text: '5', x: 135, y: 693 },
    { text: '= 2', x: 155, y: 700 },
    { text: '，再看 (', x: 190, y: 700 },
    { text: 'a+b', x: 240, y: 707 },
    { text: 'c', x: 250, y: 693 },
    { text: ')', x: 272, y: 712 },
    { text: '2', x: 282, y: 710, size: 7 },
    { text: '也是一个数，不难算出来。', x: 292, y: 700 },
    ...printed('植物用光把水和空气变成糖。').map((line) => ({ ...line, y: 660 })),
  ]);
  expect(text).toMatch(/^每小时走的路是 10\/5 = 2 ，再看 \(\(a\+b\)\/c \)\^2\n/);
});

it('puts formulas that are written behind the text of a page into their sentences', async () => {
  const { text } = await pdf([
    { text: '设数据集是', y: 700 },
    { text: '，那么它的大小是', x: 147, y: 700 },
    { text: '，再取', x: 296, y: 700 },
    { text: '，就得到平均值。', x: 345, y: 700 },
    { text: '叶子吸收阳光，根从土里吸水。', y: 680 },
    { text: 'D=x', x: 102, y: 700 },
    { text: '1', x: 132, y: 698, size: 7 },
    { text: 'n', x: 235, y: 700 },
    { text: '2', x: 245, y: 704, size: 7 },
    { text: '+ 12', x: 252, y: 700 },
    { text: 'a', x: 331, y: 706 },
    { text: 'n', x: 331, y: 694 },
  ]);
  expect(text).toBe(
    '设数据集是D=x_1，那么它的大小是n^2+ 12，再取a/n，就得到平均值。叶子吸收阳光，根从土里吸水。',
  );
});

it('says that a PDF holds only pictures, or has a password', async () => {
  await expect(pdf(printed('第 1 页'))).rejects.toThrow(
    /^未能从该文档解析出任何可索引内容：这份 PDF 只有图片，没有文字$/,
  );
  await expect(readDocument(sample('locked.pdf'), 'pdf')).rejects.toThrow(
    /^这份 PDF 有密码，去掉密码再上传$/,
  );
});

it.each([
  ['utf-8', Buffer.from('\ufeff第一章\r\n')],
  ['utf-16', Buffer.from('\ufeff第一章\r\n', 'utf16le')],
  ['utf-16 of other computers', Buffer.from('\ufeff第一章\r\n', 'utf16le').swap16()],
  ['gbk', Buffer.from('b5dad2bbd5c20d0a', 'hex')],
  ['big5', Buffer.from('b2c4a440b3b9a1410d0a', 'hex'), '第一章，\r\n'],
  ['windows-1252', Buffer.from('It isn\x92t a caf\xe9', 'latin1'), 'It isn’t a café'],
])('reads a text file in %s', async (_, bytes, text = '第一章\r\n') => {
  const path = join(folder(), 'a.txt');
  writeFileSync(path, bytes);
  expect(await readDocument(path, 'txt')).toEqual({ text });
});

it('reads a text whose last character was cut in two', async () => {
  const path = join(folder(), 'cut.txt');
  writeFileSync(path, Buffer.from('植物用光合作用').subarray(0, -1));
  expect((await readDocument(path, 'txt')).text).toBe('植物用光合作\ufffd');
});

it('knows the chapters of a text by the signs below their titles, and leaves out the list of them', async () => {
  const path = join(folder(), 'manual.txt');
  const section = '2.1 Where the sugar goes, and how the water comes to where it is needed';
  const prose = 'The plant drinks water.\n\n'.repeat(90);
  const list = `* 1 光与水\n\n* 2 Sugar\n\n  * ${section.replace(', and', ', and\n    ')}\n\n* Water`;
  const chapters = [`1 光与水\n=======`, `2 Sugar\n=======\n\n${section}\n${'-'.repeat(section.length)}`];
  writeFileSync(path, [list, ...chapters.map((title) => `${title}\n\n${prose}`)].join('\n\n'));
  const { text, titles } = await readDocument(path, 'txt');
  expect(titles).toEqual(['1 光与水', '2 Sugar']);
  expect(text.split('\n').filter((line) => !/^$|^The/.test(line))).toEqual([
    ...['* Water', '1 光与水', '2 Sugar', section],
  ]);
});

it('refuses a text that is too long to be cut', async () => {
  const path = join(folder(), 'long.md');
  writeFileSync(path, 'a'.repeat(20_000_001));
  await expect(readDocument(path, 'md')).rejects.toThrow('这份文件超过 2000 万字，拆成几份再上传');
});

it.each(['epub', 'docx', 'mobi', 'pdf'])('says that a half %s file is damaged', async (type) => {
  const path = join(folder(), 'half');
  const whole = readFileSync(sample(type === 'pdf' ? 'columns.pdf' : `notes.${type}`));
  writeFileSync(path, whole.subarray(0, whole.length / 2));
  await expect(readDocument(path, type)).rejects.toThrow(/^这份文件打不开，可能已损坏或没下载完整$/);
});

it.each([
  ['a book', sample('notes.docx')],
  ['a program', process.execPath],
])('takes %s with another ending for no text', async (_, path) => {
  await expect(readDocument(path, 'txt')).rejects.toThrow('这份文件不是文本，可能改过扩展名');
});

it('says what is wrong with a file', async () => {
  await expect(readDocument('/nowhere/a.txt', 'txt')).rejects.toThrow('ENOENT: no such file');
  await expect(readDocument('/nowhere/a.epub', 'epub')).rejects.toThrow('Failed to parse EPUB: ENOENT');
  await expect(readDocument(sample('notes.epub'), 'PDF')).rejects.toThrow('Unsupported file type: PDF');
  await expect(readDocument(sample('notes.epub'), 'toString')).rejects.toThrow('Unsupported file type');
});
