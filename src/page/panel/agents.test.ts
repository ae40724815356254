import { expect, it, vi } from 'vitest';
import { createDesktopApi } from '../../shared/api/desktopApi.ts';
import { eventually } from '../../shared/eventually.fixture.ts';

const stored = new Map<unknown, unknown>();
globalThis.desktopAPI = createDesktopApi({
  async invoke(channel, [key, value]) {
    if (channel === 'agent:list') return [{ id: 3, name: '小周' }];
    return channel === 'settings:getSetting' ? stored.get(key) : stored.set(key, value);
  },
  subscribe: () => () => {},
  send() {},
});

it('keeps the tutor of every surface when one is changed before the stored ones have come', async () => {
  // Another test may have read the stored ones.
  vi.resetModules();
  const { agentDisplayName, preferredAgentId, setPreferredAgent } = await import('./agents.ts');
  stored.set('agent_prefs', { learning: 3, casual: 2.5, recall: 'x', review: 9 });
  await setPreferredAgent('casual', 4);
  expect(stored.get('agent_prefs')).toEqual({ learning: 3, casual: 4, recall: null, review: 9 });
  expect(preferredAgentId('learning')).toBe(3);
  await eventually(() => expect(agentDisplayName(3)).toBe('小周'));
  expect([agentDisplayName(9), agentDisplayName(null)]).toEqual(['默认角色', '默认角色']);
});
