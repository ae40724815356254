import { learningSpec } from './learningSpec.ts';
import reviewAskText from './review_ask.md?raw';

/** Answers a question that the learner asks while he reviews. An answer in plain prose is as good as any. */
export const reviewAsk = learningSpec('review_ask', reviewAskText, {
  title: '复习 · 答疑',
  callSites: ['cards/questions（复习 · 卡片答疑）'],
  payload: '问题、复习的对象、所属的课、课上的对话和补充材料',
  language: true,
  schema: {
    type: 'object',
    properties: { answer: { type: 'string', description: '给学习者看的 Markdown 回答。' } },
    required: ['answer'],
  },
});
