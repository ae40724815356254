import { expect, it } from 'vitest';
import { splitSpeechSentences, stripMarkdownForSpeech } from './speechText.ts';

it('reads a reply without its Markdown, but code as it stands', () => {
  const reply = `## 光合作用
> 一句 **重点** 和 [链接](https://a.test)

---
| 阶段 | 场所 |
| :--- | --- |
| 光反应 | 类囊体 |

\`\`\`js
const a = b * c; // # 注
\`\`\`
1. 先 \`看\` 图
   - 再想 snake_case`;
  expect(stripMarkdownForSpeech(reply).split('\n')).toEqual([
    '光合作用',
    '一句 重点 和 链接',
    '阶段，场所',
    '光反应，类囊体',
    'const a = b * c; // # 注',
    '先 看 图',
    '再想 snake_case',
  ]);
});

it.each([
  ['他说：“好。”然后走了', ['他说：“好。”', '然后走了']],
  ['好？！走吧。……', ['好？', '！走吧。……']],
  ['！？\n。', []],
  [`${'字'.repeat(40)}，${'词'.repeat(40)}，${'句'.repeat(70)}`, [41, 41, 70]],
])('cuts %j', (text, expected) => {
  const sentences = splitSpeechSentences(text);
  expect(typeof expected[0] === 'number' ? sentences.map((each) => each.length) : sentences).toEqual(
    expected,
  );
});
