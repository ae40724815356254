import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, it } from 'vitest';
import { setUserDataFolder } from '../../base/paths.ts';
import { setLogSink } from '../../shared/log.ts';
import { useTemporaryFolder } from '../library.fixture.ts';
import { parseDocument, readPassages } from './parseDocument.ts';

const folder = useTemporaryFolder();
const book = join(import.meta.dirname, 'samples/notes.epub');

afterEach(() => setLogSink(() => {}));

it('reads a document beside all other work, as text or as passages', async () => {
  setUserDataFolder(folder());
  const { chapters } = await parseDocument(book, 'epub');
  expect(chapters!.at(-1)!.title).toBe('第三章 蒸腾作用');
  const { passages } = await readPassages(book, 'epub', '讲义.v2.epub');
  expect(passages[0]).toMatchObject({
    headingPath: '讲义.v2 > 植物生理学讲义',
    tokenCount: expect.any(Number),
  });
  expect(readdirSync(folder(), { recursive: true })).toEqual(['epub-resources']);
});

it('fails with the message of the reader, whose log reaches the program', async () => {
  const lines: unknown[] = [];
  setLogSink((level, message, details) => lines.push([level, message, ...details]));
  await expect(parseDocument(`${folder()}/a.pdf`, 'pdf')).rejects.toThrow(/^Failed to parse PDF: ENOENT/);
  expect(lines).toEqual([['error', '[DocumentParser] PDF parse error:', expect.any(Error)]]);
});
