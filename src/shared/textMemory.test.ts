import { expect, it, vi } from 'vitest';
import { rememberByText } from './textMemory.ts';

it('reads a text once, until longer ones have pushed it out', () => {
  const read = vi.fn((text: string) => ({ text }));
  const remembered = rememberByText(read, 10);
  const first = remembered('aaaa');
  expect(remembered('aaaa')).toBe(first);
  remembered('bbbb');
  remembered('cccc');
  expect(remembered('bbbb')).toEqual({ text: 'bbbb' });
  expect(read).toHaveBeenCalledTimes(3);
  expect(remembered('aaaa')).not.toBe(first);
});
