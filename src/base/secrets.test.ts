import { mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

/** A keyring that can be locked, as a desktop's is before its user has logged in. */
const keyring = vi.hoisted(() => ({ available: true, password: null as string | null }));
vi.mock('@napi-rs/keyring', () => ({
  Entry: class {
    constructor() {
      if (!keyring.available) throw new Error('No Secret Service');
    }
    getPassword = () => keyring.password;
    setPassword = (password: string) => {
      keyring.password = password;
    };
  },
}));

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quorvantile-secrets-'));
  Object.assign(keyring, { available: true, password: null });
});
afterEach(() => rmSync(folder, { recursive: true }));

/** The module as a newly started host has it. */
async function start(available: boolean) {
  keyring.available = available;
  vi.resetModules();
  (await import('./paths.ts')).setUserDataFolder(folder);
  return import('./secrets.ts');
}

it.each([true, false])('seals and opens, also after a new start (keyring: %s)', async (available) => {
  const { sealSecret, isSealed } = await start(available);
  const sealed = sealSecret('sk-密钥');
  expect(sealed).not.toContain('sk-');
  expect(sealSecret('sk-密钥')).not.toBe(sealed);
  expect([isSealed(sealed), isSealed('sk-密钥'), isSealed('')]).toEqual([true, false, false]);
  expect(sealSecret('')).toBe('');

  const { openSecret } = await start(available);
  expect(openSecret(sealed)).toBe('sk-密钥');
  const files = readdirSync(folder);
  expect(files).toEqual(available ? [] : ['secrets.key']);
  if (process.platform === 'win32') return;
  for (const file of files) expect(statSync(join(folder, file)).mode & 0o777).toBe(0o600);
});

it('opens everything whenever the keyring is there, in whatever order it came and went', async () => {
  const first = (await start(true)).sealSecret('one');
  const locked = await start(false);
  expect([locked.openSecret(first), locked.isSealed(first)]).toEqual([first, true]);
  const second = locked.sealSecret('two');
  const back = await start(true);
  const third = back.sealSecret('three');
  expect([first, second, third].map(back.openSecret)).toEqual(['one', 'two', 'three']);
});

it('gives back a text that is not its own', async () => {
  const { openSecret, sealSecret } = await start(false);
  const sealed = sealSecret('one');
  const changed = `${sealed.slice(0, -8)}AAAAAAA=`;
  for (const text of ['sk-old', 'c2stb2xk', changed]) expect(openSecret(text)).toBe(text);
});

it('makes a new key in place of a damaged one', async () => {
  writeFileSync(join(folder, 'secrets.key'), 'x');
  const { openSecret, sealSecret } = await start(false);
  expect(openSecret(sealSecret('one'))).toBe('one');
});

it('does without a keyring whose library is not to be loaded', async () => {
  vi.doMock('@napi-rs/keyring', () => {
    throw new Error('The specified module could not be found.');
  });
  const { openSecret, sealSecret } = await start(true);
  expect(openSecret(sealSecret('one'))).toBe('one');
  expect(readdirSync(folder)).toEqual(['secrets.key']);
});
