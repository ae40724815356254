import { expect, test } from 'vitest';
import { extractJsonObject, salvageReply } from './jsonSalvage.ts';

test.each([
  ['prose around one object', '好的 {"a": {"b": 1}} 就这样', { a: { b: 1 } }],
  ['a value of a broken outer object', '"a": {"b": 1}', null],
  ['the longer of two', '{"a": 1} 或者 {"a": 12}', { a: 12 }],
  ['a list', '[{"a": 1}]', null],
  ['a brace inside a string', '{"a": "}\\"}", "b": 1}', { a: '}"}', b: 1 }],
  ['the next one when the longest is no JSON', '{这不是 JSON 的一段} {"a": 1}', { a: 1 }],
  ['no object', '没有', null],
])('finds in a text: %s', (_, text, expected) => {
  expect(extractJsonObject(text)).toEqual(expected);
});

test('a salvaged reply speaks with the longest text of its proposals', () => {
  const salvaged = salvageReply(
    '{"reason": "r", "node_proposals": [{"content": "短"}, {"description": "长一些"}]} …',
  );
  expect(salvaged).toMatchObject({
    reply: '长一些',
    answer: '长一些',
    reason: 'r',
  });
});
