import type { Agent, AgentInput } from '../records/agent.ts';

export interface AgentChannels {
  'agent:list': () => Agent[];
  'agent:create': (input: AgentInput) => Agent;
  /** `over` is what the writer means to replace. Where it says something else by now, nothing is written. */
  'agent:update': (id: number, input: AgentInput, over?: AgentInput) => Agent;
  'agent:remove': (id: number) => boolean;
}
