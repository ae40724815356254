/*
 * Describes the model call that plans one round of changes to a map: groups to create, nodes to
 * move, children to sort, and duplicates and gaps that are reported. The lists share one way of
 * naming a place, so a move can point to a group that the same reply creates and that has no id
 * yet. No list is required at the top level, which is what makes an empty object a valid reply.
 */
import { learningSpec } from './learningSpec.ts';
import recapRoundText from './recap_round.md?raw';

/**
 * The JSON type tells the two kinds apart: the number 12 is the id of an existing node, a string
 * such as "a" names a group.
 */
const REFERENCE = { anyOf: [{ type: 'number' }, { type: 'string' }] } as const;

/**
 * Shared by `under` and `to_parent`, so both follow the same rule. With a new group of key "a", a
 * move with `node_id` 7 and `to_parent` "a" hangs node 7 below it. An item of `sequence` takes the
 * bare reference, because the list's own description points back to `under`.
 */
const PLACE = {
  ...REFERENCE,
  description:
    '已有的节点写 id（数字）；前面几轮的分组照抄编号，这一轮的新分组写它的 key（都是文字）；第一层写根的 id。',
} as const;

/**
 * Required of a move. A new group has a reason with its own wording, which may be left out.
 */
const REASON = { type: 'string', description: '依据的是第几条层级判据，以及为什么。' } as const;

/** One round of putting a whole map in order. An empty object means that nothing is left to change. */
export const recapRound = learningSpec('recap_round', recapRoundText, {
  title: '复盘 · 单轮重排',
  callSites: ['maps/recap（每一轮重发一次）'],
  payload: '这一轮的导图大纲与已建分组',
  schema: {
    type: 'object',
    description: '这一轮的改动计划。没有要改的就是空对象：图已经排好，不算失败。',
    properties: {
      new_groups: {
        type: 'array',
        description: '新建的中间分组，只有标题和位置。',
        items: {
          type: 'object',
          properties: {
            key: {
              type: 'string',
              description: '临时标识，用字母，这一轮里不重复；这一轮的其他条目用它引用这个分组。',
            },
            title: { type: 'string', description: '分组的标题，用集合名词说出它收进的是哪一类。' },
            under: PLACE,
            reason: { type: 'string', description: '哪些条目平铺或散开了，所以需要这个父节点。' },
          },
          required: ['key', 'title', 'under'],
        },
      },
      moves: {
        type: 'array',
        description: '把已有的节点改挂到更合适的父节点下，标题和内容不变。',
        items: {
          type: 'object',
          properties: {
            node_id: { type: 'number', description: '要移动的节点的 id。' },
            to_parent: PLACE,
            reason: REASON,
          },
          required: ['node_id', 'to_parent', 'reason'],
        },
      },
      orders: {
        type: 'array',
        description: '按知识自身的先后，排好一个父节点的子节点。',
        items: {
          type: 'object',
          properties: {
            under: PLACE,
            sequence: {
              type: 'array',
              description:
                '它的全部子节点，连同这一轮移进来的和新分组，按想要的先后排列，写法与 under 相同。',
              items: REFERENCE,
            },
            reason: { type: 'string', description: '这个先后的内在逻辑；说不出就不提。' },
          },
          required: ['under', 'sequence', 'reason'],
        },
      },
      duplicates: {
        type: 'array',
        description: '讲了两遍同一件事的节点，只报告，不合并，不删除。',
        items: {
          type: 'object',
          properties: {
            keep_id: { type: 'number', description: '建议保留的节点。' },
            dup_ids: {
              type: 'array',
              description: '与它重复的节点，由学习者决定。',
              items: { type: 'number' },
            },
            reason: { type: 'string', description: '各自说了什么，差别在哪里，或没有差别。' },
          },
          required: ['keep_id', 'dup_ids', 'reason'],
        },
      },
      gaps: {
        type: 'array',
        description: '知识链条上缺少的环节，学习者会在那里卡住。',
        items: {
          type: 'object',
          properties: {
            title: { type: 'string', description: '缺少的知识点的名称。' },
            why: { type: 'string', description: '它在哪两步之间，缺了它哪里接不上。' },
            under: PLACE,
          },
          required: ['title', 'why', 'under'],
        },
      },
    },
  },
});
