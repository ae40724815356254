import { learningSpec } from './learningSpec.ts';
import reviewSyncText from './review_sync.md?raw';

/**
 * Files what was said in review into the map. Its user message also takes `total`, `hidden`, `skeleton` and, in the last
 * round, `allDisclosed`. The `description` of an update is an addition: it becomes further pages of the card.
 */
export const reviewSync = learningSpec('review_sync', reviewSyncText, {
  title: '复习 · 沉淀进导图',
  callSites: ['cards/filing（复习 · 聊天沉淀导图）'],
  payload: '复习的对象、围绕它们的往来和学习者带来的材料',
  language: true,
  schema: {
    type: 'object',
    properties: {
      reply: { type: 'string', description: '结果的简短总结，Markdown。' },
      load_nodes: {
        type: 'array',
        description: '请求披露的节点，写 id（数字）或标题；只在信息不够时写。',
        items: { anyOf: [{ type: 'number' }, { type: 'string' }] },
      },
      node_proposals: {
        type: 'array',
        description: '这次对导图的全部改动。',
        items: {
          type: 'object',
          properties: {
            type: { type: 'string', enum: ['create', 'update', 'move'] },
            node_id: { type: 'number' },
            parent_id: { type: 'number' },
            parent_title: { type: 'string', description: '不知道父节点的 id 时，写它的标题。' },
            title: { type: 'string' },
            content: { type: 'string', description: '画布上显示的一句话摘要。' },
            description: { type: 'string', description: '详细内容，Markdown；update 时只写新增的部分。' },
          },
          required: ['type', 'title'],
        },
      },
    },
    required: ['reply', 'node_proposals'],
  },
});
