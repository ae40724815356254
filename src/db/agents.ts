/** The personas that talk to the learner. */
import type { Agent, AgentInput } from '../shared/records/agent.ts';
import { columnList } from './columnList.ts';
import { getDatabase } from './index.ts';
import { nowUnixSeconds } from './time.ts';
import { insertRow, updateRow } from './writeRows.ts';

const FIELDS = columnList<'agents', Agent>({ id: true, name: true, persona: true, voice: true });
const SELECT_AGENT = `SELECT ${FIELDS} FROM agents`;

export function listAgents(): Agent[] {
  return getDatabase().prepare(`${SELECT_AGENT} ORDER BY id`).all() as Agent[];
}

function getAgent(id: number): Agent | null {
  return (getDatabase().prepare(`${SELECT_AGENT} WHERE id = ?`).get(id) as Agent | undefined) ?? null;
}

export function createAgent(input: AgentInput): Agent {
  const now = nowUnixSeconds();
  return getAgent(insertRow('agents', { ...fieldsOf(input), created_at: now, updated_at: now }))!;
}

/** Writes over nothing else than `over`, if that is given. */
export function updateAgent(id: number, input: AgentInput, over?: AgentInput): Agent | null {
  const fields = fieldsOf(input);
  const present = getAgent(id);
  const isOther = (field: keyof AgentInput) => over && present && present[field] !== over[field];
  if ((Object.keys(fields) as (keyof AgentInput)[]).some(isOther))
    throw new Error('他刚在别处改过，请再按一次保存');
  updateRow('agents', id, { ...fields, updated_at: nowUnixSeconds() });
  return getAgent(id);
}

const fieldsOf = ({ name, persona, voice }: AgentInput) =>
  ({ name: name.trim(), persona, voice }) satisfies AgentInput;

export function deleteAgent(id: number): void {
  getDatabase().prepare('DELETE FROM agents WHERE id = ?').run(id);
}

/** Null means: the prompt keeps its own role text. */
export function getAgentPersona(id: number | null): string | null {
  return (id !== null && getAgent(id)?.persona.trim()) || null;
}

/** Null means: the voice of the speech settings. */
export function getAgentVoice(id: number | null): string | null {
  return (id !== null && getAgent(id)?.voice.trim()) || null;
}
