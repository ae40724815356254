import { learningSpec } from './learningSpec.ts';
import recallCoachText from './recall_coach.md?raw';

/** Judges what the learner has recalled of a node, and asks the next question without giving the answer away. */
export const recallCoach = learningSpec('recall_coach', recallCoachText, {
  title: '主动回想 · 教练',
  callSites: ['practice/recall（主动回想 · 引导）'],
  language: true,
  schema: {
    type: 'object',
    properties: {
      feedback: { type: 'string', description: '对他这一回合所说的话的回应，像真人在旁边说话。' },
      lit: {
        type: 'array',
        description: '这一回合说到的画布条目的 id，从 points 照抄；没有就是空数组。',
        items: { type: 'string' },
      },
      mastered: {
        type: 'array',
        description: '这一回合完全说对的知识点的 id，从 knowledge 照抄；没有就是空数组。',
        items: { type: 'string' },
      },
      given_up: {
        type: 'array',
        description: '他明确放弃、由你揭晓的知识点；没有就是空数组。',
        items: {
          type: 'object',
          properties: {
            id: { type: 'string', description: '从 knowledge 照抄。' },
            score: {
              type: 'integer',
              minimum: 0,
              maximum: 10,
              description: '他放弃之前说到了多少，0 到 10 的整数。',
            },
            ok: { type: 'string', description: '对他说：说到了哪里。' },
            gap: { type: 'string', description: '对他说：按材料还缺什么。' },
          },
          required: ['id', 'score', 'ok', 'gap'],
        },
      },
      wrong: {
        type: 'array',
        description: '他说错的地方；没有就是空数组。',
        items: {
          type: 'object',
          properties: {
            said: { type: 'string', description: '他的原话。' },
            correct: { type: 'string', description: '材料里正确的说法。' },
            point: { type: 'string', description: '所属知识点的 id，从 knowledge 照抄，或空文字。' },
          },
          required: ['said', 'correct', 'point'],
        },
      },
      question: { type: 'string', description: '下一个问题；所有知识点都已落定时是空文字。' },
    },
    required: ['feedback', 'lit', 'mastered', 'given_up', 'wrong', 'question'],
  },
});
