/*
 * Feeds readChapters small books held in memory and compares the chapters it cuts, first without
 * entries that name them, then with an entry that leads too high.
 */
import { expect, it } from 'vitest';
import { readChapters } from './book.ts';

it('finds the chapters of a book that stands in a single file', async () => {
  // One such text stays below LONGEST_CHAPTER, but two together pass its 50,000 characters, so the
  // file is cut at its headings.
  const text = `<p>${'文'.repeat(29_000)}</p>`;
  const html = `<p>书名</p><p>第一章 光</p>${text}<p>第二章 糖</p>${text}`;
  const { chapters = [] } = await readChapters([
    { entries: [{ title: '序', level: 1, place: '' }], html: '<p>第一章 光</p>' },
    { html },
  ]);
  expect(chapters.map(({ title, content }) => [title, content.length])).toEqual([
    ['序', 5],
    ['章节 2', 2],
    ['第一章 光', 29_006],
    ['第二章 糖', 29_006],
  ]);
});

it('begins a chapter at its heading, though that stands on several lines below the end of another one', async () => {
  // The second title is found only by joining "2" with the two lines below it.
  const html = `<p>1 光</p><p>叶子吃光。</p><a id="p7"></a><p>水也要。</p><p>2</p><p>糖和</p><p>Python</p><p>糖是甜的。</p>`;
  const entries = [
    { title: '1 光', level: 1, place: '' },
    { title: '2 糖和 Python', level: 1, place: 'p7' },
  ];
  const { chapters = [] } = await readChapters([{ entries, html }]);
  expect(chapters.map(({ content }) => content.replace(/\n+/g, '|'))).toEqual([
    '1 光|叶子吃光。|水也要。',
    '2|糖和|Python|糖是甜的。',
  ]);
});
