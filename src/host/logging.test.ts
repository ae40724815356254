import { expect, it } from 'vitest';
import { showDetail } from './logging.ts';

it('writes of an error what happened, and nothing of the request that failed', () => {
  const request = { headers: { Authorization: 'Bearer sk-test-1' } };
  const cause = Object.assign(new Error('socket closed'), { request });
  const error = Object.assign(new Error('The model did not answer', { cause }), { request });
  for (const shown of [showDetail(error), showDetail({ task: 3, error })]) {
    expect(shown).toContain('The model did not answer');
    expect(shown).toContain('logging.test.ts');
    expect(shown).toContain('socket closed');
    expect(shown).not.toContain('sk-test-1');
  }
});

it('shows values of every kind', () => {
  const loop: Record<string, unknown> = {};
  loop.self = loop;
  expect([undefined, null, 5, 'a', { a: [1] }, loop].map(showDetail)).toEqual([
    'undefined',
    'null',
    '5',
    'a',
    '{"a":[1]}',
    '[object Object]',
  ]);
});
