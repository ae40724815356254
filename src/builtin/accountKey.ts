/**
 * The key pair that is this installation's account, in the form of an Ethereum account: the address names it, and a
 * signature proves that it is ours.
 */
import { secp256k1 } from '@noble/curves/secp256k1.js';
import { keccak_256 } from '@noble/hashes/sha3.js';
import { bytesToHex, concatBytes, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';

/** Opens every login message; the gateway's scheme, so it stays as it is whatever the program is called. */
export const LOGIN_MESSAGE_PREFIX = 'glenvoriat-builtin:v1';

interface AccountKey {
  privateKey: string;
  address: string;
}

export function generateBuiltinAccount(): AccountKey {
  const privateKey = `0x${bytesToHex(secp256k1.utils.randomSecretKey())}`;
  return { privateKey, address: accountAddress(privateKey) };
}

export function accountAddress(privateKey: string): string {
  const publicKey = secp256k1.getPublicKey(keyBytes(privateKey), false);
  const address = bytesToHex(keccak_256(publicKey.subarray(1)).subarray(-20));
  // Upper and lower case of the letters are the address's checksum.
  const checksum = bytesToHex(keccak_256(utf8ToBytes(address)));
  const digits = [...address].map((digit, i) =>
    Number.parseInt(checksum[i]!, 16) >= 8 ? digit.toUpperCase() : digit,
  );
  return `0x${digits.join('')}`;
}

/** Signs nothing but a login of this very account, so that no gateway can have anything else signed. */
export function signLoginMessage(privateKey: string, message: string): string {
  if (!message.startsWith(`${LOGIN_MESSAGE_PREFIX}|${accountAddress(privateKey)}|`)) {
    throw new Error('登录消息与本机的账户对不上');
  }
  const bytes = utf8ToBytes(message);
  const hash = keccak_256(concatBytes(utf8ToBytes(`\x19Ethereum Signed Message:\n${bytes.length}`), bytes));
  const [recovery, ...signature] = secp256k1.sign(hash, keyBytes(privateKey), {
    prehash: false,
    lowS: true,
    format: 'recovered',
  });
  return `0x${bytesToHex(Uint8Array.of(...signature, 27 + recovery!))}`;
}

function keyBytes(privateKey: string): Uint8Array {
  return hexToBytes(privateKey.replace(/^0x/i, ''));
}
