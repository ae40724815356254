/** The tutors that the user has written, and which of them speaks where. */
import { createRoot } from 'solid-js';
import type { Agent } from '../../shared/records/agent.ts';
import { createHostData, type HostData } from '../ui/hostData.ts';
import { sharedSetting } from '../ui/pageSettings.ts';

const SURFACES = ['learning', 'casual', 'recall', 'review'] as const;

export type AgentSurface = (typeof SURFACES)[number];

type AgentPrefs = Partial<Record<AgentSurface, unknown>>;

const prefs = () => sharedSetting('agent_prefs', {}, isRecord);

let agents: HostData<Agent[]> | undefined;

/** One list for the whole page. Whoever changes an agent calls `reload`. */
export function agentList(): HostData<Agent[]> {
  agents ??= createRoot(() => createHostData('agents', () => desktopAPI.agents.list()));
  return agents;
}

/** Null stands for the default role. */
export function preferredAgentId(surface: AgentSurface): number | null {
  const id = prefs().value()[surface];
  return Number.isInteger(id) ? (id as number) : null;
}

/** The same for a talk that may begin before the page has read the user's choice. */
export async function loadPreferredAgentId(surface: AgentSurface): Promise<number | null> {
  await prefs().load();
  return preferredAgentId(surface);
}

export async function setPreferredAgent(surface: AgentSurface, id: number | null): Promise<void> {
  // All surfaces are stored together: the others must have been read.
  await prefs().load();
  const kept = SURFACES.map((each) => [each, each === surface ? id : preferredAgentId(each)]);
  prefs().save(Object.fromEntries(kept));
}

export function agentDisplayName(id: number | null): string {
  return agentList()()?.find((agent) => agent.id === id)?.name ?? '默认角色';
}

function isRecord(value: unknown): value is AgentPrefs {
  return typeof value === 'object' && value !== null;
}
