import { expect, test } from 'vitest';
import { cleanChannelError, clipOneLine, formatDateTime } from './text.ts';

test('a passage is clipped on one line', () => {
  const forty = `${'字'.repeat(20)}\n${'字'.repeat(19)}`;
  expect(clipOneLine(`  ${forty} `, 40)).toBe(forty.replace('\n', ' '));
  expect(clipOneLine('字'.repeat(41), 40)).toBe(`${'字'.repeat(40)}…`);
});

test('a moment is written in the local way, and what is none as it came', () => {
  expect(formatDateTime('2024-01-02T00:05:06')).toBe('2024/1/2 00:05:06');
  expect(formatDateTime('昨天')).toBe('昨天');
});

test.each([
  [new Error("Error invoking remote method 'db:getNodes': Error: 没连上"), '没连上'],
  [new Error("Error invoking remote method 'db:getNodes': Error: "), '请再试一次'],
  [new Error('没连上'), '没连上'],
  ['没连上', '没连上'],
])('the message of a failed call: %s', (error, message) => {
  expect(cleanChannelError(error, '请再试一次')).toBe(message);
});
