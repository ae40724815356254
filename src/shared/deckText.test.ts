import { expect, it } from 'vitest';
import { normalizeSlides, serializeDeck } from './deck.ts';
import { deckForPrompt, deckToPlainText, findFirstChart, slideToMarkdown } from './deckText.ts';

const chart = {
  type: 'bar',
  title: '人口',
  labels: ['京', '沪'],
  series: [
    { name: '万人', values: [2189, 2487.5] },
    { name: '', values: [1, 2] },
  ],
};

it('quotes a deck with everything that is said and shown', () => {
  const deck = serializeDeck([
    {
      title: '城市',
      body: '正文',
      steps: [
        { say: '看图。', light: '京,沪', chart },
        { say: '动手试试。', simulation: '<p>' },
      ],
    },
    { body: '只有正文' },
  ]);
  expect(deckForPrompt(deck)).toBe(
    [
      '第 1 页：城市',
      '正文',
      '这一页分 2 步讲（花括号里是念这句时亮起来的那些正文词句）：',
      '1. 看图。 {京, 沪}',
      '这一步在图表区摆一张bar图「人口」：类目 京、沪；系列「万人」 2189、2487.5；系列 1、2',
      '2. 动手试试。',
      '这一步弹出交互模拟面板（自包含 HTML，此处不展开原文）',
      '',
      '第 2 页',
      '只有正文',
      '这一页分 1 步讲（花括号里是念这句时亮起来的那些正文词句）：',
      '1. 只有正文',
    ].join('\n'),
  );
});

it('names a title once, in plain text and in Markdown', () => {
  const slides = normalizeSlides([
    { title: '甲', body: '# 甲\n\n文' },
    { title: '乙', body: '## 别的\n文' },
    { title: '丙' },
  ])!;
  expect(deckToPlainText(serializeDeck(slides))).toBe('甲 文\n\n乙\n别的 文\n\n丙');
  expect(slides.map(slideToMarkdown)).toEqual(['### 甲\n\n文', '### 乙\n\n## 别的\n文', '### 丙']);
});

it('finds the first charted step', () => {
  const [slide] = normalizeSlides([{ steps: [{ say: 'a' }, { say: 'b', chart }, { say: 'c', chart }] }])!;
  expect(findFirstChart(slide!)).toMatchObject({ step: 1, chart: { title: '人口' } });
});
