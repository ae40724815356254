import { expect, test } from 'vitest';
import { createAgent, getAgentPersona, getAgentVoice, updateAgent } from './agents.ts';
import { FACTORY_AGENTS } from './factoryAgents.ts';
import { useTemporaryDatabase } from './temporaryDatabase.fixture.ts';

useTemporaryDatabase();

test('an agent’s name is trimmed, its persona stored exactly', () => {
  const { id, ...agent } = createAgent({ name: ' 小岔 ', persona: ' 话多 ', voice: ' ' });
  expect(agent).toEqual({ name: '小岔', persona: ' 话多 ', voice: ' ' });
  expect([getAgentPersona(id), getAgentVoice(id)]).toEqual(['话多', null]);
  expect(updateAgent(id, { name: '岔 ', persona: '\n', voice: 'v1' })).toEqual({
    id,
    name: '岔',
    persona: '\n',
    voice: 'v1',
  });
  expect([getAgentPersona(id), getAgentVoice(id)]).toEqual([null, 'v1']);
  expect([
    getAgentPersona(null),
    getAgentVoice(99),
    updateAgent(99, { name: 'x', persona: '', voice: '' }),
  ]).toEqual([null, null, null]);
});

test('the factory personas share one form', () => {
  for (const { name, persona } of FACTORY_AGENTS) {
    expect(persona, name).toMatch(/^定位：.{2,6} · .{4,10}\n\n.{115,129}\n\n.{2,6}\n.{2,6}\n.{2,6}$/);
    expect(persona.length, name).toBeGreaterThanOrEqual(148);
    expect(persona.length, name).toBeLessThanOrEqual(168);
  }
});
