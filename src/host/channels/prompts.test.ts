import { expect, test } from 'vitest';
import { setLogSink } from '../../shared/log.ts';
import type { PromptBlueprint } from '../../shared/records/prompt.ts';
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

test('of two who write on one text at the same moment, the second hears of the first', () => {
  const set = CHANNEL_HANDLERS['prompts:set'];
  const before = CHANNEL_HANDLERS['prompts:blueprint']('ai.expand') as PromptBlueprint;
  const { effectiveText } = before.blocks.find(({ id }) => id === 'ai.expand.scope')!;
  expect(set('ai.expand', 'ai.expand.scope', '一', effectiveText)).toEqual({ ok: true });
  expect(set('ai.expand', 'ai.expand.scope', '二', effectiveText)).toMatchObject({ ok: false });
  expect(set('ai.expand', 'ai.expand.scope', '二', '一')).toEqual({ ok: true });
  CHANNEL_HANDLERS['prompts:revertBlock']('ai.expand.scope');
});

test('a blueprint that is not there fails, and the log names it', () => {
  const lines: unknown[][] = [];
  setLogSink((level, message, details) => lines.push([level, message, details[0]]));
  expect(() => CHANNEL_HANDLERS['prompts:blueprint']('ai.none')).toThrow('提示词注册表里没有 ai.none');
  expect(lines).toEqual([['error', '[IPC] prompts:blueprint failed:', 'ai.none']]);
});
