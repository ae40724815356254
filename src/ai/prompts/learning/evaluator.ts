import evaluatorText from './evaluator.md?raw';
import { learningSpec } from './learningSpec.ts';

/** Judges one answer to a reasoning question. */
export const evaluator = learningSpec('evaluator', evaluatorText, {
  title: '评估 · 回答判定',
  callSites: [],
  payload: '当前的片段、这节课、向学习者提出的问题和他的回答',
  language: true,
  schema: {
    type: 'object',
    properties: {
      correctness: { type: 'string', enum: ['correct', 'partial', 'incorrect'] },
      missing_concepts: { type: 'array', items: { type: 'string' } },
      feedback: { type: 'string' },
      new_conclusions: { type: 'array', items: { type: 'string' } },
    },
    required: ['correctness', 'missing_concepts', 'feedback', 'new_conclusions'],
  },
});
