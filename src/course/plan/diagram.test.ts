import { expect, it } from 'vitest';
import { fencedDiagram } from './diagram.ts';

it.each([
  ['键 → 哈希函数 → 桶号\n              ↓\n             链表', true],
  ['+------+     +----+\n| 原文 | --> | 表 |\n+------+     +----+', true],
  ['键 → 哈希函数 → 桶号', false],
  ['- 键 → 桶号\n- 桶号 → 链表', false],
  ['| 键 → | 桶号 |\n|---|---|\n| 小明 | 3 |', false],
  ['先算哈希值。\n再取余数 → 桶号。\n然后查找。', false],
  ['```mermaid\nflowchart LR\n  A --> B\n  B --> C\n```', false],
])('%j is a drawing without a fence: %s', (diagram, isFenced) => {
  expect(fencedDiagram(diagram)).toBe(isFenced ? `\`\`\`ascii\n${diagram}\n\`\`\`` : diagram);
});
