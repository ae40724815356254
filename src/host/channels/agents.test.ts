import { expect, it } from 'vitest';
import { useTemporaryDatabase } from '../../db/temporaryDatabase.fixture.ts';
import { agentHandlers } from './agents.ts';

useTemporaryDatabase();

/** As a page calls, which may send anything. */
const call = (verb: 'create' | 'update' | 'remove', ...args: unknown[]): unknown =>
  (agentHandlers[`agent:${verb}`] as (...args: unknown[]) => unknown)(...args);

it('takes only texts of an agent, and its id also as text', () => {
  expect(call('create', { name: ' 阿木 ', persona: ' 慢 ', voice: 3, id: 99 })).toEqual({
    id: 9,
    name: '阿木',
    persona: ' 慢 ',
    voice: '',
  });
  expect(call('update', '9', { name: '小木' })).toEqual({ id: 9, name: '小木', persona: '', voice: '' });
  const save = (persona: string) =>
    call('update', 9, { name: '小木', persona }, { name: '小木', persona: '' });
  expect(save('一')).toMatchObject({ persona: '一' });
  expect(() => save('二')).toThrow('他刚在别处改过');
  expect(call('remove', '9')).toBe(true);
  expect(call('remove', 9)).toBe(true);
});

it.each([
  ['create', [undefined], '要给这个 Agent 起个名字'],
  ['update', [0, { name: '  ' }], '名字不能空着'],
  ['update', ['x', { name: 'a' }], 'Agent id不合法'],
  ['update', [2.5, { name: 'a' }], 'Agent id不合法'],
  ['update', [77, { name: 'a' }], '这个 Agent 已经不在了'],
  ['remove', [0], 'Agent id不合法'],
] as const)('refuses to %s %j', (verb, args, message) => {
  expect(() => call(verb, ...args)).toThrow(message);
});
