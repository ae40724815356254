/** The two calls of an exam: the paper, and its grades with a card for what was missing. */
import { FLASHCARD_ITEM_SCHEMA } from './cards.ts';
import examGradeText from './exam_grade.md?raw';
import examPaperText from './exam_paper.md?raw';
import { learningSpec } from './learningSpec.ts';

export const examPaper = learningSpec('exam_paper', examPaperText, {
  title: '考试 · 出卷',
  callSites: ['practice/exam（考试 · 出题）'],
  payload: '要考的知识点、它们的材料和已有的闪卡',
  language: true,
  schema: {
    type: 'object',
    properties: {
      questions: {
        type: 'array',
        items: {
          type: 'object',
          properties: {
            node_id: {
              type: 'number',
              description: '这道题所考的知识点：输入里一个节点的 id，照抄，不自己编号。',
            },
            node_title: { type: 'string', description: '同一个节点的标题，照抄，备用；以 node_id 为准。' },
            question: {
              type: 'string',
              description:
                '一道开放题，学习者用自己的话讲出机制；考材料里的重点，独立成立，不泄露答案。不出选择题和判断题。',
            },
            reference: {
              type: 'string',
              description: '判分依据：完整的答案必须说到的要点，逐条写出，只写材料里的事实。',
            },
          },
          required: ['node_id', 'question', 'reference'],
        },
      },
    },
    required: ['questions'],
  },
});

export const examGrade = learningSpec('exam_grade', examGradeText, {
  title: '考试 · 批改补卡',
  callSites: ['practice/exam（考试 · 批改）'],
  payload: '整份卷子的作答和所考知识点的材料',
  language: true,
  schema: {
    type: 'object',
    properties: {
      grades: {
        type: 'array',
        description: '一题一条，覆盖输入的每个 ordinal，不重复，不遗漏。',
        items: {
          type: 'object',
          properties: {
            ordinal: { type: 'number', description: '题号，照抄。' },
            score: { type: 'number', description: '这一题的分数，0 到 10 的整数。' },
            feedback: {
              type: 'string',
              description: '答到了哪几环，缺在哪里，那一环正确的说法；不重复题目。',
            },
            card: {
              ...FLASHCARD_ITEM_SCHEMA,
              description: '答得不完整时补的一张闪卡；答得完整就省略这个字段，不写 null 或空对象。',
            },
          },
          required: ['ordinal', 'score', 'feedback'],
        },
      },
    },
    required: ['grades'],
  },
});
