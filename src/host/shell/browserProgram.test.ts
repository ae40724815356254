import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { prepareProfile } from './browserProgram.ts';

it.each([
  ['a new profile', null, {}],
  [
    'a profile in use',
    '{"profile":{"name":"甲"},"intl":{"x":1}}',
    { profile: { name: '甲' }, intl: { x: 1 } },
  ],
  ['a damaged profile', '{"profile":', {}],
])('asks where to save a download, also in %s', (_, stored, kept) => {
  const folder = mkdtempSync(join(tmpdir(), 'quorvantile-profile-'));
  const file = join(folder, 'Default', 'Preferences');
  mkdirSync(join(folder, 'Default'));
  if (stored) writeFileSync(file, stored);
  prepareProfile(process.execPath, folder);
  const preferences = JSON.parse(readFileSync(file, 'utf8'));
  rmSync(folder, { recursive: true });
  expect(preferences).toMatchObject({ ...kept, download: { prompt_for_download: true } });
});
