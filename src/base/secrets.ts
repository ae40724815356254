/**
 * Seals the secrets that lie in the database. The random key never lies there: it is kept in the system's keyring, or,
 * where there is none, in a file that only the user can read. Every sealed text names its key, and no key is ever
 * replaced, so a keyring that appears or returns later takes nothing away.
 */
import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import type { Entry } from '@napi-rs/keyring';
import { log } from '../shared/log.ts';
import { userDataPath } from './paths.ts';

/** Opens every sealed text; a multiple of three bytes, so that it shows as the same beginning in base64. */
const MARK = Buffer.from('QVSEC1');
const SEALED_START = MARK.toString('base64');
const KEY_BYTES = 32;
const ID_BYTES = 6;
const IV_BYTES = 12;
const TAG_BYTES = 16;
const HEAD_BYTES = MARK.length + ID_BYTES + IV_BYTES + TAG_BYTES;

/** Or why there is none: on Windows the library needs Microsoft's C++ runtime, which a new computer doesn't have. */
const keyring = await import('@napi-rs/keyring').catch((error: Error) => error);

interface SealingKey {
  id: Buffer;
  bytes: Buffer;
}

/** Undefined: not asked yet. Null: there is none. */
let fileKey: SealingKey | null | undefined;
let keyringKey: SealingKey | null | undefined;

export function sealSecret(plain: string): string {
  if (plain === '') return '';
  const key = keyForSealing();
  const iv = randomBytes(IV_BYTES);
  const cipher = createCipheriv('aes-256-gcm', key.bytes, iv);
  const sealed = Buffer.concat([cipher.update(plain, 'utf8'), cipher.final()]);
  return Buffer.concat([MARK, key.id, iv, cipher.getAuthTag(), sealed]).toString('base64');
}

/** For stored secrets that an earlier version may have left in the clear; a sealed text stays as it is. */
export function sealPlainSecret(stored: string): string {
  return isSealed(stored) ? stored : sealSecret(stored);
}

/** The plain text; a text that doesn't open (a key from before sealing, for instance) comes back as it is. */
export function openSecret(stored: string): string {
  const bytes = sealedBytes(stored);
  if (!bytes) return stored;
  const id = bytes.subarray(MARK.length, MARK.length + ID_BYTES);
  const key = [readFileKey, readKeyringKey]
    .map((read) => read())
    .find((candidate) => candidate?.id.equals(id));
  if (!key) {
    log.warn('[Secrets] The key that sealed a stored secret is not at hand; is the system keyring unlocked?');
    return stored;
  }
  const iv = bytes.subarray(MARK.length + ID_BYTES, HEAD_BYTES - TAG_BYTES);
  const decipher = createDecipheriv('aes-256-gcm', key.bytes, iv);
  decipher.setAuthTag(bytes.subarray(HEAD_BYTES - TAG_BYTES, HEAD_BYTES));
  try {
    return Buffer.concat([decipher.update(bytes.subarray(HEAD_BYTES)), decipher.final()]).toString('utf8');
  } catch {
    return stored;
  }
}

/** Told by the form alone: a secret whose key is out of reach must not be taken for a plain one and sealed again. */
export function isSealed(stored: string): boolean {
  return sealedBytes(stored) !== null;
}

/** For texts that hold more than the secret. */
export function holdsSealed(text: string): boolean {
  return text.includes(SEALED_START);
}

function sealedBytes(text: string): Buffer | null {
  if (!text.startsWith(SEALED_START)) return null;
  const bytes = Buffer.from(text, 'base64');
  return bytes.length > HEAD_BYTES && bytes.toString('base64') === text ? bytes : null;
}

/** Once a key file exists it stays in use: it was made because the keyring had failed here. */
function keyForSealing(): SealingKey {
  return readFileKey() ?? readKeyringKey() ?? createKeyringKey() ?? createFileKey();
}

function sealingKey(bytes: Buffer): SealingKey {
  return { bytes, id: createHash('sha256').update(bytes).digest().subarray(0, ID_BYTES) };
}

function readFileKey(): SealingKey | null {
  if (fileKey === undefined) {
    try {
      fileKey = readKeyText(readFileSync(userDataPath('secrets.key'), 'utf8'));
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
      fileKey = null;
    }
  }
  return fileKey;
}

function createFileKey(): SealingKey {
  const bytes = randomBytes(KEY_BYTES);
  writeFileSync(userDataPath('secrets.key'), bytes.toString('base64'), { mode: 0o600, flush: true });
  fileKey = sealingKey(bytes);
  return fileKey;
}

function readKeyringKey(): SealingKey | null {
  if (keyringKey === undefined) {
    try {
      const stored = keyringEntry().getPassword();
      keyringKey = stored === null ? null : readKeyText(stored);
    } catch (error) {
      log.info('[Secrets] No system keyring, so the key is kept in a file:', (error as Error).message);
      keyringKey = null;
    }
  }
  return keyringKey;
}

function createKeyringKey(): SealingKey | null {
  try {
    const entry = keyringEntry();
    // Asked again, since a keyring that could not be read may hold a key that must not be overwritten.
    if (entry.getPassword() !== null) return null;
    const text = randomBytes(KEY_BYTES).toString('base64');
    entry.setPassword(text);
    if (entry.getPassword() !== text) return null;
    keyringKey = readKeyText(text);
    return keyringKey;
  } catch {
    return null;
  }
}

/** On Linux only the desktop's own keyring will do: the kernel's forgets everything when the computer restarts. */
function keyringEntry(): Entry {
  if (keyring instanceof Error) throw keyring;
  return new keyring.Entry('Quorvantile', 'secrets', { linux: { store: 'secret-service' } });
}

function readKeyText(text: string): SealingKey | null {
  const bytes = Buffer.from(text, 'base64');
  if (bytes.length === KEY_BYTES) return sealingKey(bytes);
  log.error('[Secrets] The key of the stored secrets is damaged; they have to be entered again');
  return null;
}
