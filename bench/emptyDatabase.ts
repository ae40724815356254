import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { useDatabaseFolder } from '../src/db/index.ts';

/** Runs the work on a database of its own, which is gone afterwards. */
export async function onEmptyDatabase(work: () => unknown): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvantile-bench-'));
  try {
    useDatabaseFolder(folder);
    await work();
  } finally {
    useDatabaseFolder(folder);
    rmSync(folder, { recursive: true });
  }
}
