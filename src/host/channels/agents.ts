import { createAgent, deleteAgent, listAgents, updateAgent } from '../../db/agents.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import { asText } from '../../shared/looseValues.ts';
import type { AgentInput } from '../../shared/records/agent.ts';
import { requirePositiveId } from './arguments.ts';

export const agentHandlers: ChannelGroup<'agent'> = {
  'agent:list': () => listAgents(),
  'agent:create': (payload) => createAgent(requireName(payload, '要给这个 Agent 起个名字')),
  'agent:update': (id, payload, over) => {
    const input = requireName(payload, '名字不能空着');
    const agent = updateAgent(requirePositiveId(id, 'Agent id'), input, over && normalizeAgentInput(over));
    if (!agent) throw new Error('这个 Agent 已经不在了');
    return agent;
  },
  'agent:remove': (id) => {
    deleteAgent(requirePositiveId(id, 'Agent id'));
    return true;
  },
};

function requireName(payload: unknown, message: string): AgentInput {
  const input = normalizeAgentInput(payload);
  if (input.name.trim() === '') throw new Error(message);
  return input;
}

function normalizeAgentInput(payload: unknown): AgentInput {
  const { name, persona, voice } = (payload ?? {}) as Record<string, unknown>;
  return { name: asText(name), persona: asText(persona), voice: asText(voice) };
}
