import { expect, it } from 'vitest';
import { readModelSlides } from './modelSlides.ts';

const BODY = `哈希函数的输入是 **键**，输出是整数。

- \`hash(key)\`：算出哈希值
- 取余数（除以桶数）

| 学生 | 桶号 |
|---|---|
| 小明 | 3 号桶 |

\`\`\`python
total += error ** 2
place(key, 3)
\`\`\`

\`\`\`mermaid
flowchart LR
  键 --> 哈希函数
\`\`\``;

it('keeps a bar in brackets inside its cell', () => {
  const row = '| P(得病|阳性) | P(阳性\\|得病) | 甲 |';
  const body = `${row}\n|---|---|---|\n\n\`\`\`ascii\n${row}\n\`\`\``;
  const light = ['P(得病|阳性)', 'P(阳性|得病)'];
  const [slide] = readModelSlides([{ body, steps: [{ say: '讲。', light }] }])!;
  expect(slide!.body).toBe(body.replace('得病|阳性', '得病\\|阳性'));
  expect(slide!.steps[0]!.light).toEqual(light);
});

it('lights short words also beside longer ones', () => {
  const light = ['氧气', 'ATP', '葡萄糖'];
  const [slide] = readModelSlides([{ body: '氧气、ATP 和葡萄糖', steps: [{ say: '讲。', light }] }])!;
  expect(slide!.steps[0]!.light).toEqual(light);
});

it('looks for no phrase that a model repeats without end', () => {
  const light = ['氧气 葡萄糖 '.repeat(1000), '氧气'];
  const [slide] = readModelSlides([{ body: '氧气和葡萄糖', steps: [{ say: '讲。', light }] }])!;
  expect(slide!.steps[0]!.light).toEqual(['氧气']);
});

it.each([
  ['the words as they stand', '输出是整数', ['输出是整数']],
  ['other white space', '哈希函数的输入是键', ['哈希函数的输入是 键']],
  ['other widths', '取余数(除以桶数)', ['取余数（除以桶数）']],
  ['marks that are not shown', '**hash(key)**: 算出', ['hash(key)：算出']],
  ['a whole row', '3 | 小明', ['小明']],
  ['another order', '哈希函数 键', ['哈希函数']],
  ['other blanks in code', 'total+=error**2', ['total += error  2']],
  ['the end of a list of arguments', 'place(key, 3)', ['place(key']],
  ['other words', '哈希函数的输入就是键', ['哈希函数的输入是 键']],
  ['what is nowhere', '链表', ['链表']],
])('a model that quotes with %s lights what the slide shows', (_, phrase, lit) => {
  const slides = readModelSlides([{ title: '页', body: BODY, steps: [{ say: '讲。', light: [phrase] }] }]);
  expect(slides![0]!.steps[0]!.light).toEqual(lit);
});
