import { expect, test } from 'vitest';
import {
  accountAddress,
  generateBuiltinAccount,
  LOGIN_MESSAGE_PREFIX,
  signLoginMessage,
} from './accountKey.ts';

const KEY_1 = `0x${'1'.padStart(64, '0')}`;
const ADDRESS_1 = '0x7E5F4552091A69125d5DfCb7b8C2659029395Bdf';

test('the address of a key is the one that every wallet shows for it', () => {
  expect(accountAddress(KEY_1)).toBe(ADDRESS_1);
  expect(
    accountAddress(`0X${'4c0883a69102937d6231471b5dbb6204fe5129617082792ae468d01a3f362318'.toUpperCase()}`),
  ).toBe('0x2c7536E3605D9C16a7a3D7b1898e529396a65c23');
});

test('every key pair is new', () => {
  const [one, other] = [generateBuiltinAccount(), generateBuiltinAccount()];
  expect(one.privateKey).toMatch(/^0x[0-9a-f]{64}$/);
  expect(one.address).toBe(accountAddress(one.privateKey));
  expect(other.privateKey).not.toBe(one.privateKey);
});

test('only a login message of this very account is signed', () => {
  for (let nonce = 0; nonce < 20; nonce++) {
    const signature = signLoginMessage(KEY_1, `${LOGIN_MESSAGE_PREFIX}|${ADDRESS_1}|第${nonce}次`);
    expect(signature).toMatch(/^0x[0-9a-f]{128}1[bc]$/);
  }
  const { address } = generateBuiltinAccount();
  for (const message of [
    `${LOGIN_MESSAGE_PREFIX}|${address}|1`,
    `${LOGIN_MESSAGE_PREFIX}|${ADDRESS_1.toLowerCase()}|1`,
    ` ${LOGIN_MESSAGE_PREFIX}|${ADDRESS_1}|1`,
    `${LOGIN_MESSAGE_PREFIX}|${ADDRESS_1}`,
  ]) {
    expect(() => signLoginMessage(KEY_1, message)).toThrow('登录消息与本机的账户对不上');
  }
});
