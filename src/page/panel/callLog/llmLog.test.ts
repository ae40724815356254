/*
 * Checks the wording of durations and token counts, and which texts count as a JSON object, each
 * with a table of inputs and results.
 */
import { expect, test } from 'vitest';
import { formatCallDuration, formatTokenUsage, tryParseJsonObject } from './llmLog.ts';

test.each([
  [0, '0ms'],
  [999, '999ms'],
  [1000, '1.0s'],
  [1234, '1.2s'],
])('a call of %d ms took %s', (ms, text) => expect(formatCallDuration(ms)).toBe(text));

// A cached count is only added to an input or output count, so alone it gives an empty text.
test.each([
  [900, 120, 500, '输入 900 · 输出 120 token（命中缓存 500）'],
  [12345, null, null, '输入 12,345 token'],
  [null, 120, null, '输出 120 token'],
  [null, null, 500, ''],
])('tokens: %s in, %s out, %s cached', (input_tokens, output_tokens, cached_input_tokens, text) => {
  expect(formatTokenUsage({ input_tokens, output_tokens, cached_input_tokens })).toBe(text);
});

// The last text is valid JSON, but a string that merely contains braces.
test.each([
  ['  {"a":1}', { a: 1 }],
  ['[]', []],
  ['{"a":', null],
  ['42', null],
  ['"{}"', null],
])('the object in %s', (text, value) => expect(tryParseJsonObject(text)).toEqual(value));
