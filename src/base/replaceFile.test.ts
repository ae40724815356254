import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it, vi } from 'vitest';
import { replaceFile } from './replaceFile.ts';

vi.mock('node:fs/promises', async (importOriginal) => {
  const original = await importOriginal<typeof import('node:fs/promises')>();
  return { ...original, rename: vi.fn(original.rename) };
});

const folder = mkdtempSync(join(tmpdir(), 'quorvantile-replace-'));
afterAll(() => rmSync(folder, { recursive: true }));

const refuse = (code: string) =>
  vi.mocked(rename).mockRejectedValueOnce(Object.assign(new Error(code), { code }));

it('replaces a file as soon as nobody holds it any more', async () => {
  const path = join(folder, 'file');
  await replaceFile(path, 'old');
  for (const code of ['EBUSY', 'EPERM', 'EACCES']) refuse(code);
  await replaceFile(path, 'new');
  expect([readFileSync(path, 'utf8'), readdirSync(folder)]).toEqual(['new', ['file']]);

  refuse('EISDIR');
  await expect(replaceFile(path, 'newer')).rejects.toThrow('EISDIR');
});
