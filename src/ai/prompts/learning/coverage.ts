import { limits } from '../limits.ts';
import coverageText from './coverage.md?raw';
import { learningSpec } from './learningSpec.ts';

/** Which exam points of a node its cards test, and which are missing. */
export const coverage = learningSpec('coverage', coverageText, {
  title: '覆盖度 · 考点盘点',
  callSites: ['cards/coverage（闪卡 · 考点覆盖度评估）'],
  payload: '一个节点的材料和它名下的闪卡',
  language: true,
  schema: {
    type: 'object',
    properties: {
      covered: {
        type: 'array',
        description: '已有的闪卡真正考到的考点，每条一句话，说清考的是什么。',
        items: { type: 'string' },
      },
      missing: {
        type: 'array',
        description: `这个知识点应当考、却没有一张卡考到的考点，最重要的在前，最多 ${limits.MOST_GAPS} 条。`,
        items: { type: 'string' },
      },
      score: { type: 'number', description: '考到的考点所占的比例，0 到 100 的整数。' },
    },
    required: ['covered', 'missing', 'score'],
  },
});
