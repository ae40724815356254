import type { Agent, AgentInput } from '../records/agent.ts';

export interface AgentChannels {
  'agent:list': () => Agent[];
  'agent:create': (input: AgentInput) => Agent;
  'agent:update': (id: number, input: AgentInput) => Agent;
  'agent:remove': (id: number) => boolean;
}

export const agents = {
  list: 'agent:list',
  create: 'agent:create',
  update: 'agent:update',
  remove: 'agent:remove',
} as const;
