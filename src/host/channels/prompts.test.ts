import { expect, test } from 'vitest';
import { setLogSink } from '../../shared/log.ts';
import { CHANNEL_HANDLERS } from './table.ts';

test('arguments of a wrong type change nothing and are answered in words', () => {
  const set = CHANNEL_HANDLERS['prompts:set'] as (...args: unknown[]) => unknown;
  expect(set('ai.expand', 'ai.expand.scope', 5)).toEqual({
    ok: false,
    error: '正文不能空着：要恢复出厂请用「恢复这一段」',
  });
  expect(CHANNEL_HANDLERS['prompts:revertBlock']('ai.expand.scope')).toBe(true);
  expect(CHANNEL_HANDLERS['prompts:revertSpec']('ai.none')).toBe(0);
});

test('a blueprint that is not there fails, and the log names it', () => {
  const lines: unknown[][] = [];
  setLogSink((level, message, details) => lines.push([level, message, details[0]]));
  expect(() => CHANNEL_HANDLERS['prompts:blueprint']('ai.none')).toThrow('提示词注册表里没有 ai.none');
  expect(lines).toEqual([['error', '[IPC] prompts:blueprint failed:', 'ai.none']]);
});
