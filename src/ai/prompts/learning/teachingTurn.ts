/** The tutor's turn: one reply judges the learner, chooses what to do, teaches on cards and keeps the map. */
import { TEACHING_ACTIONS } from '../../../shared/records/learning.ts';
import { slideSchema } from '../editor/schemas.ts';
import { limits } from '../limits.ts';
import { learningSpec } from './learningSpec.ts';
import unifiedTurnText from './unified_turn.md?raw';

/**
 * A title is accepted beside an id because a node that this very reply creates has no id yet; the
 * playbill can name it only by its title.
 */
const NODE_REFERENCE = { anyOf: [{ type: 'number' }, { type: 'string' }] } as const;

/**
 * The limit of 5 cards is written into the description when the module loads. The schema has no
 * `maxItems`, so a longer list still matches it.
 */
export const LOAD_NODES_SCHEMA = {
  type: 'array',
  description: `请求取来这几张卡片的摘要、正文、讲稿和位置，写它们的 id（数字）或标题，一次最多 ${limits.LOAD_NODE_DETAIL_LIMIT} 张。导图全貌里只有标题和 id，卡片写了什么要靠它取。不需要时省略。`,
  items: NODE_REFERENCE,
} as const;

/**
 * One flat shape serves all three types, so only `type` and `title` are required, and the
 * descriptions say what else a type needs. Parents come first: if a reply creates "A" and a child
 * of it, "A" gets `teach_order` 1, and the child gets 2 and names "A" in `parent_title`.
 */
export const NODE_PROPOSALS_SCHEMA = {
  type: 'array',
  description: '对导图的改动，任何动作都可以带上。',
  items: {
    type: 'object',
    properties: {
      type: { type: 'string', enum: ['create', 'update', 'move'] },
      node_id: { type: 'number', description: 'update 和 move 所针对的节点的 id。' },
      parent_id: { type: 'number', description: '父节点的 id。' },
      parent_title: {
        type: 'string',
        description: '父节点的标题，逐字照抄；不知道 id，或父节点是同一批里新建的节点时用它。',
      },
      title: { type: 'string', description: '节点标题。' },
      content: { type: 'string', description: '画布上显示的一句话摘要。' },
      slides: {
        type: 'array',
        description: '这个节点的演示文稿。每一页是一个不可再拆的知识单元，页数由节点需要讲全的内容决定。',
        items: slideSchema(
          '页标题，简短，显示在幻灯片顶部。',
          '幻灯片正文，Markdown，一页只讲一件事：要点、公式、代码块、对比表；示意图放进围栏代码块，语言标记写 mermaid 或 ascii。每个节点至少有一页带示意图。',
        ),
      },
      teach_order: {
        type: 'number',
        description: '系统应用这些改动的先后，从 1 开始的连续整数，父节点在前。',
      },
      no_diagram_reason: {
        type: 'string',
        description:
          '带 slides 的节点没有示意图时必填：缺少两个装得进方框的对象，还是它们之间说不出关系。只给系统看。',
      },
    },
    required: ['type', 'title'],
  },
} as const;

/**
 * Only `action` is required, because turns differ in what they need: `step_completed` belongs to
 * an explain turn, and a turn without cards leaves out `playbill`. The `load_` fields and
 * `search_kb` ask for more material instead of teaching. For `next_step`, a learner who knows all
 * the rest of a 6-step plan gets 7, one past the end.
 */
const UNIFIED_TURN_SCHEMA = {
  type: 'object',
  properties: {
    action: {
      type: 'string',
      enum: TEACHING_ACTIONS,
    },
    reply: {
      type: 'string',
      description:
        '这一回合在卡片以外说的话，Markdown，系统照它朗读。讲课的内容都在卡片各页的讲稿里。一张卡也不展示的回合（预告、复习整课、下课、只提问的引导），话都写在这里；展示卡片的回合，只写对学习者本人说的一两句，没有就留空。向学习者提问的回合不展示卡片。',
    },
    correctness: { type: 'string', enum: ['correct', 'partial', 'incorrect'] },
    missing_concepts: { type: 'array', items: { type: 'string' } },
    step_completed: {
      type: 'boolean',
      description:
        'explain 回合必填：current_step 的里程碑在这一回合讲完了没有。它的 question 完整回答了、new_terms 都下过定义、formulas 都给出了，才是 true；false 时下一回合留在这一步。',
    },
    next_step: {
      type: 'number',
      description:
        '学习者说会了的不止当前这一步时，写接下来上第几步；剩下的他全会，写总步数加 1。其他时候省略。',
    },
    load_page: { type: 'number', description: '请求课程纵览的第几页，从 1 开始。不需要翻页时省略。' },
    load_page_size: {
      type: 'number',
      description: `请求课程纵览每页几节，1 到 ${limits.LOAD_PAGE_SIZE_LIMIT}。不需要时省略。`,
    },
    load_nodes: LOAD_NODES_SCHEMA,
    search_kb: {
      type: 'string',
      description:
        '请求检索知识库里的其他文档：一句查询，直接写出概念或结论。结果放在【知识库补充材料】里，再问你一次。不需要时省略。',
    },
    node_proposals: NODE_PROPOSALS_SCHEMA,
    playbill: {
      type: 'array',
      description:
        '播放脚本：这一回合的卡片，按讲课的先后排列，系统依次播放。新建的、带 slides 的卡片恰好各出现一次；讲到先前的概念时，列入已有的卡片，不另外复述。一张卡也不展示时，省略它。',
      items: {
        ...NODE_REFERENCE,
        description:
          '已有的节点写它在【思维导图全貌】里的 id（数字）；这一回合新建的节点写它的标题，与 node_proposals 里的 title 一字不差。',
      },
    },
    reason: {
      type: 'string',
      description: '一句话说明为什么这样安排：讲到这一步的哪里，依据哪条标准，还缺什么。只给系统看。',
    },
  },
  required: ['action'],
} as const;

/**
 * A test compares the keys of `schema.properties`, in their order, with the fields that the
 * prompt's output contract lists. A field that is added, renamed or moved in the schema therefore
 * needs the same change in the Markdown file.
 */
export const teachingTurn = learningSpec('unified_turn', unifiedTurnText, {
  title: '上课 · 教学回合',
  callSites: ['lesson/turn（学习 · 教学回合）'],
  schema: UNIFIED_TURN_SCHEMA,
  language: true,
});
