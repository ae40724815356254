/** The answers to each of the editor's prompts. */
import type { Answer } from './answer.ts';
import { ANSWER, EXPANSION, LECTURE, PHOTOSYNTHESIS_MAP } from './photosynthesis.ts';
import { animationPage, mapFromText, shortTitle, slidesFromPrompt, slidesFromText } from './textAnswers.ts';

export const EDITOR_ANSWERS: Answer[] = [
  { fits: /^# 输入\n+主题：/, answer: () => ({ nodes: PHOTOSYNTHESIS_MAP }) },
  { fits: /^## 十、输入信息/, answer: () => ({ nodes: EXPANSION }) },
  { fits: /^## 输入信息/, answer: () => ({ slides: LECTURE }) },
  { fits: /^# 本次答疑的输入/, answer: () => ({ title: '暗反应对光反应的依赖', slides: ANSWER }) },
  {
    fits: /^# 输入材料/,
    answer: (prompt) => ({
      title: between(prompt, '节点标题：\n', '\n'),
      content: between(prompt, '当前节点摘要：\n', '\n'),
      slides: slidesFromPrompt(between(prompt, '本节点完整的分页讲稿：\n', '\n\n输出 JSON Schema')),
    }),
  },
  {
    fits: /^# 输入\n+原文标题：/,
    answer: (prompt) => ({ nodes: mapFromText(between(prompt, '原文内容：\n', '\n\n# 输出结构')) }),
  },
  {
    fits: /^## 输入\n+本节主题：/,
    answer: (prompt) => ({ slides: slidesFromText(between(prompt, '文章：\n', '\n\n## 输出格式')) }),
  },
  { fits: /【导图路径】/, answer: animation },
  { fits: /^解析器报错：/, answer: () => 'flowchart LR\n  A[光能] --> B[化学能]' },
  { fits: /^Say "([^"]+)"/, answer: (prompt) => between(prompt, 'Say "', '"') },
];

function animation(prompt: string) {
  const boundaries = between(prompt, '各步边界：', ' 秒').split('、').map(Number);
  const says = Array.from(prompt.matchAll(/^第 \d+ 步（朗读 \d+ 秒）：(.*)$/gm), (match) => match[1]!);
  const steps = says.map((say) => shortTitle(say).slice(0, Math.floor(44 / says.length)));
  return { ready: true, html: animationPage(between(prompt, '页标题：\n', '\n'), steps, boundaries) };
}

function between(text: string, before: string, after: string): string {
  const start = text.indexOf(before);
  if (start < 0) return '';
  const rest = text.slice(start + before.length);
  const end = rest.indexOf(after);
  return end < 0 ? rest : rest.slice(0, end);
}
