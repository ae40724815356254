/** Free talk about a map: one answer, and the filing of what the talk made clear. */
import { limits } from '../limits.ts';
import casualFinishText from './casual_finish.md?raw';
import casualTurnText from './casual_turn.md?raw';
import { learningSpec } from './learningSpec.ts';
import { LOAD_NODES_SCHEMA, NODE_PROPOSALS_SCHEMA } from './teachingTurn.ts';

export const casualTurn = learningSpec('casual_turn', casualTurnText, {
  title: 'AI 随聊 · 回合',
  callSites: ['maps/chat（随聊的一个回合）'],
  schema: {
    type: 'object',
    properties: {
      reply: { type: 'string', description: '这一回合对用户说的全部内容，Markdown，原样显示在聊天气泡里。' },
      session_title: {
        type: 'string',
        description: `这次会话在谈什么，不超过 ${limits.CHAT_TITLE_MAX_CHARS} 个字，是名称，不是句子。原来的名称还合适就照写，还没有名称就按这一回合的话题取一个。`,
      },
    },
    required: ['reply'],
  },
});

/** The proposals have the form of those of a teaching turn. */
export const casualFinish = learningSpec('casual_finish', casualFinishText, {
  title: 'AI 随聊 · 整理进导图',
  callSites: ['maps/chat（整理进导图）'],
  schema: {
    type: 'object',
    properties: { load_nodes: LOAD_NODES_SCHEMA, node_proposals: NODE_PROPOSALS_SCHEMA },
    required: ['node_proposals'],
  },
});
