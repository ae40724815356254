import type { Agent, AgentInput } from '../records/agent.ts';

export interface AgentChannels {
  'agent:list': () => Agent[];
  'agent:create': (input: AgentInput) => Agent;
  'agent:update': (id: number, input: AgentInput) => Agent;
  'agent:remove': (id: number) => boolean;
}
