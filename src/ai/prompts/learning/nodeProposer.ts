import { learningSpec } from './learningSpec.ts';
import nodeProposerText from './node_proposer.md?raw';

/**
 * Proposes changes of the map for what was just learned. The `description` of an update is an addition: it becomes
 * further pages behind those that the card has.
 */
export const nodeProposer = learningSpec('node_proposer', nodeProposerText, {
  title: '导图 · 节点建议',
  callSites: ['lesson/turn（学习 · 导图建议）'],
  payload: '学完的片段、最近的对话和导图现有的节点',
  language: true,
  schema: {
    type: 'object',
    properties: {
      operations: {
        type: 'array',
        items: {
          type: 'object',
          properties: {
            type: { type: 'string', enum: ['create', 'update', 'move'] },
            node_id: { type: 'number' },
            parent_id: { type: 'number' },
            parent_title: { type: 'string' },
            title: { type: 'string' },
            content: { type: 'string' },
            description: { type: 'string' },
          },
          required: ['type', 'title'],
        },
      },
    },
    required: ['operations'],
  },
});
