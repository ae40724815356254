import { describe, expect, it } from 'vitest';
import { cutIntoSegments } from './segments.ts';

const cut = (text: string, fileType = 'txt', filename = '植物.v2.txt') =>
  cutIntoSegments({ text }, fileType, filename).map(({ title, content }) => `${title}|${content.length}`);
const paragraphs = (count: number, length: number, mark = '文') =>
  Array.from({ length: count }, () => mark.repeat(length)).join('\n\n');

describe('a text', () => {
  it.each([
    [
      'of chapters',
      `第一章 光\n${paragraphs(2, 50)}\n\n第二章\n${'文'.repeat(40)}`,
      ['第一章 光|102', '第二章|40'],
    ],
    ['without a heading, such as an essay', paragraphs(40, 200), ['植物.v2|8078']],
    [
      'longer than a segment',
      paragraphs(100, 2000),
      ['植物.v2|80078', '植物.v2（2）|80078', '植物.v2（3）|40038'],
    ],
    [
      'of chapters without blank lines',
      `书名\n第一章 光\n${`${'文'.repeat(99)}\n`.repeat(120)}第二章\n${'文'.repeat(99)}`,
      ['第一章 光|11999', '第二章|99'],
    ],
    ['without blank lines', `${'文'.repeat(999)}\n`.repeat(100), ['植物.v2|80078', '植物.v2（2）|20018']],
  ])('%s', (_, text, expected) => {
    expect(cut(text)).toEqual(expected);
  });

  it('of Markdown stays whole, whatever its headings', () => {
    expect(cut(`# 光\n\n${paragraphs(2, 50)}\n\n第二章\n\n乙`, 'md')).toEqual(['植物.v2|115']);
    const [chapter] = cutIntoSegments({ text: `前\n# 光 \n${'文'.repeat(50)}` }, 'md', '.md');
    expect(chapter!.title).toBe('光');
  });
});

it('takes the chapters of a book as they are', () => {
  const chapters = [
    { title: '一', content: paragraphs(1, 30) },
    { title: '二', content: '太短' },
  ];
  expect(cutIntoSegments({ text: '', chapters }, 'epub', 'a.epub')).toEqual([chapters[0]]);
});

it('goes on with a chapter whose title stands at the head of each page', () => {
  const page = (title: string) => `${title}\n${'文'.repeat(30)}`;
  const text = [
    ...['第一部 光', '第一章 光反应', '第一节 水 3', '第一章 光反应 4', '第一节 水 5', '第二节 氧 …… 6'],
    ...['第一章 光反应', '第二节 氧 7', '第二部 糖', '第一章 光反应', 'Chapter 2', 'Chapter 3 Sugar 12'],
    ...['Chapter 3 Sugar 14', '附录 1', '附录 2'],
  ].map(page);
  expect(cut(text.join('\n\n'))).toEqual([
    '第一部 光|30',
    '第一章 光反应|30',
    '第一节 水 3|92',
    '第二节 氧 …… 6|92',
    '第二部 糖|30',
    '第一章 光反应|30',
    'Chapter 2|30',
    'Chapter 3 Sugar 12|61',
    '附录 1|30',
    '附录 2|30',
  ]);
});
