/** The four calls that make flashcards. All answer in one form. */
import { QUESTION_TYPES } from '../../../shared/questionTypes.ts';
import { limits } from '../limits.ts';
import flashcardGapText from './flashcard_gap.md?raw';
import { learningSpec } from './learningSpec.ts';
import nodeQuizText from './node_quiz.md?raw';
import sessionEndText from './session_end_flashcard.md?raw';
import stepQuizText from './step_quiz.md?raw';

export const FLASHCARD_ITEM_SCHEMA = {
  type: 'object',
  description: '一张闪卡。',
  properties: {
    front: {
      type: 'string',
      description:
        '题干；判断题就是要判断的那句陈述。只看这一句，就知道考的是哪个对象、处在哪个环节、有什么条件，又看不出答案。',
    },
    back: { type: 'string', description: '答案和解释，学习者作答之后显示。' },
    node_id: {
      type: 'number',
      description: '这张卡所考的知识点：输入的节点清单里一个节点的 id，照抄，不自己编号。',
    },
    node_title: { type: 'string', description: '同一个节点的标题，照抄，备用；以 node_id 为准。' },
    question_type: { type: 'string', enum: Object.keys(QUESTION_TYPES) },
    options: {
      type: 'array',
      description: `单选题的 ${limits.MIN_OPTIONS} 到 ${limits.MAX_OPTIONS} 个选项，包含正确的一项，顺序打乱；判断题是空数组。`,
      items: { type: 'string' },
    },
    correct_answer: {
      type: 'string',
      description: '单选题是正确选项的全文，与 options 里的那一项完全相同；判断题是「对」或「错」。',
    },
    importance: {
      type: 'number',
      enum: [1, 2, 3],
      description:
        '3：支柱概念或机制，缺了它内容就讲不通；2：需要长期记住的主要内容；1：其余正常学习的内容。逐张评定，不能每张都一样。没有「不重要」这一级，那由学习者以后自己决定。',
    },
  },
  required: ['front', 'back', 'question_type', 'correct_answer', 'node_id', 'importance'],
} as const;

const FLASHCARD_SCHEMA = {
  type: 'object',
  description: '一批闪卡。',
  properties: {
    flashcards: {
      type: 'array',
      description: '没有值得考的内容时是空数组。',
      items: FLASHCARD_ITEM_SCHEMA,
    },
  },
  required: ['flashcards'],
} as const;

const shared = { schema: FLASHCARD_SCHEMA, language: true };

/** After a step of a lesson. */
export const stepQuiz = learningSpec('step_quiz', stepQuizText, {
  title: '出题 · 随堂测验（按步骤）',
  callSites: ['cards/generate（随堂测验 · 出题）'],
  payload: '刚讲完的一步、讲过的话、可以挂卡的节点和已有的卡',
  ...shared,
});

/** On the nodes that a turn has just put on the map. */
export const nodeQuiz = learningSpec('node_quiz', nodeQuizText, {
  title: '出题 · 随堂测验（按新建节点）',
  callSites: ['cards/generate（随堂测验 · 按新建节点出题）'],
  payload: '新建的节点和它们的材料、讲过的话和已有的卡',
  ...shared,
});

/** When a class ends, from what really happened in it. */
export const sessionEndFlashcards = learningSpec('session_end_flashcard', sessionEndText, {
  title: '出题 · 下课巩固卡',
  callSites: ['cards/generate（下课 · 出巩固卡）'],
  payload: '这节课的教案和原文、课上的往来、可以挂卡的节点和已有的卡',
  ...shared,
});

/** For the exam points of a node that its cards miss. */
export const gapFlashcards = learningSpec('flashcard_gap', flashcardGapText, {
  title: '出题 · 缺口补卡',
  callSites: ['cards/generate（闪卡 · 按缺失考点补卡）'],
  payload: '一个节点的材料、它已有的卡和缺失的考点',
  ...shared,
});
