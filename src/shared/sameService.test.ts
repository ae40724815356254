import { expect, test } from 'vitest';
import { isSameService } from './sameService.ts';

test.each([
  ['https://api.one.test/v1', 'https://API.one.test/v2/', true],
  ['http://api.one.test/v1', 'https://api.one.test/v1', true],
  ['http://api.one.test/v1', 'http://api.one.test/v1/embeddings', true],
  ['https://api.one.test/v1', 'http://api.one.test/v1', false],
  ['https://api.one.test/v1', 'https://api.two.test/v1', false],
  ['https://api.one.test/v1', 'https://api.one.test@two.test/v1', false],
  ['https://api.one.test/v1', 'https://api.one.test\\@two.test/v1', false],
  ['https://api.one.test/v1', 'https://api.one.test:8443/v1', false],
  ['https://192.168.1.5/v1', 'http://192.168.1.5/v1', true],
  ['https://nas.local/v1', 'http://nas.local/v1', true],
  ['https://[fd00::5]/v1', 'http://[fd00::5]/v1', true],
  ['https://10.one.test/v1', 'http://10.one.test/v1', false],
  ['https://[2001:db8::5]/v1', 'http://[2001:db8::5]/v1', false],
  ['', '', true],
  ['', 'https://api.one.test/v1', false],
])('a key for %j may go to %j: %j', (entered, address, expected) => {
  expect(isSameService(entered, address)).toBe(expected);
});
