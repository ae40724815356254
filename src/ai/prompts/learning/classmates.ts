/** Two who sit in class with the learner: the classmate who asks for reasons, and the AI that attends in his place. */
import { limits } from '../limits.ts';
import buddyText from './buddy.md?raw';
import { learningSpec } from './learningSpec.ts';
import preclassLearnerText from './preclass_learner.md?raw';

export const buddy = learningSpec('buddy', buddyText, {
  title: '学伴 · 追问理由',
  callSites: ['lesson/classmate（学伴提问）'],
  language: true,
  schema: {
    type: 'object',
    properties: {
      questions: {
        type: 'array',
        description: `同学的疑惑，1 到 ${limits.BUDDY_QUESTION_COUNT} 个，最值得问的在前；每个都是一句第一人称的口头提问，问老师刚讲的内容为什么成立，或为什么这样设计。`,
        items: { type: 'string' },
      },
    },
    required: ['questions'],
  },
});

/** The messages show the roles reversed: the teacher speaks as the assistant. */
export const preclassLearner = learningSpec('preclass_learner', preclassLearnerText, {
  title: 'AI 替身上课',
  callSites: ['lesson/aiLearner（替身的下一句话）'],
  language: true,
  schema: {
    type: 'object',
    properties: {
      say: { type: 'string', description: '学习者这一回合说出口的话；没有要说的就是空文字。' },
      quiz_picks: {
        type: 'array',
        description: '手里有没交的卷子时，每道题一个选择；没有卷子就是空数组。',
        items: {
          type: 'object',
          properties: {
            q: { type: 'number', description: '卷子上的题号。' },
            pick: { type: 'string', description: '所选的选项，文字照抄；每道题都要有。' },
          },
          required: ['q', 'pick'],
        },
      },
      reason: { type: 'string', description: '一句话说明为什么这样回答，只给系统和日志看。' },
    },
    required: ['say'],
  },
});
