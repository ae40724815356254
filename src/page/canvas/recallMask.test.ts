import { expect, it } from 'vitest';
import { testNode } from './node.fixture.ts';
import { maskRecallContent, shownInRecall } from './recallMask.ts';
import { createCanvasViewStore } from './stores.ts';

it.each([
  ['every sentence', '第一句。第二句。', [], '▮▮▮。▮▮▮。'],
  ['except what was recalled', '第一句。第二句。', ['第二句。'], '▮▮▮。第二句。'],
  ['the marks of bold text, not the list marker', '- **甲** 乙', [], '- ▮▮▮▮▮ ▮'],
  ['the cells of a table, not its grid', '| a | b |\n|---|---|', [], '| ▮ | ▮ |\n|---|---|'],
  ['code as a whole, not its fences', '```\na `b`\nc\n```', [], '```\n▮ `▮`\n▮\n```'],
  ['the longer of two sentences that match', '学习。学习方法。', ['学习'], '▮▮。学习方法。'],
  ['however the recalled text is spaced', '学 习很好。', ['学习很 好'], '学 习很好。'],
  ['an emoji as one character', '🚀飞。', [], '▮▮。'],
  ['nothing in an empty text', '\n \n', ['甲'], '\n \n'],
])('blacks out %s', (_, text, lit, masked) => expect(maskRecallContent(text, lit)).toBe(masked));

it.each([
  ['while anything of its text is masked', ['第一句。'], '链表'],
  ['once all of it is recalled', ['第一句。', '第二句。'], '链表：冲突的键排在一起'],
])('shows the title %s', (_, recallLit, title) => {
  const node = testNode({ title: '链表：冲突的键排在一起', content: '第一句。第二句。' });
  const { canvasState, setRecallView } = createCanvasViewStore();
  setRecallView(new Set(), String(node.id), recallLit);
  expect(shownInRecall(node, canvasState).title).toBe(title);
  setRecallView(null, String(node.id));
  expect(shownInRecall(node, canvasState)).toBe(node);
});
