/** The personas that talk to the learner. */
import type { Agent, AgentInput } from '../shared/records/agent.ts';
import { getDatabase } from './index.ts';
import { nowUnixSeconds } from './time.ts';

const SELECT_AGENT = 'SELECT id, name, persona, voice FROM agents';

export function listAgents(): Agent[] {
  return getDatabase().prepare(`${SELECT_AGENT} ORDER BY id`).all() as Agent[];
}

function getAgent(id: number): Agent | null {
  return (getDatabase().prepare(`${SELECT_AGENT} WHERE id = ?`).get(id) as Agent | undefined) ?? null;
}

export function createAgent({ name, persona, voice }: AgentInput): Agent {
  const now = nowUnixSeconds();
  const { lastInsertRowid } = getDatabase()
    .prepare('INSERT INTO agents (name, persona, voice, created_at, updated_at) VALUES (?, ?, ?, ?, ?)')
    .run(name.trim(), persona, voice, now, now);
  return getAgent(Number(lastInsertRowid))!;
}

export function updateAgent(id: number, { name, persona, voice }: AgentInput): Agent | null {
  getDatabase()
    .prepare('UPDATE agents SET name = ?, persona = ?, voice = ?, updated_at = ? WHERE id = ?')
    .run(name.trim(), persona, voice, nowUnixSeconds(), id);
  return getAgent(id);
}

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
