import { expect, it } from 'vitest';
import { readChapters } from './book.ts';

it('finds the chapters of a book that stands in a single file', async () => {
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
