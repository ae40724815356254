import { rename, writeFile } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';

/** What Windows answers while a virus scanner looks at the new file. */
const HELD = ['EBUSY', 'EPERM', 'EACCES'];
const LONGEST_HOLD_MS = 5000;
const ASK_AGAIN_MS = 50;

/** A crash leaves the old file or the new one, and the mode holds from the first byte on. */
export async function replaceFile(path: string, content: string | Uint8Array, mode?: number): Promise<void> {
  await writeFile(`${path}.new`, content, { mode, flush: true });
  const end = Date.now() + LONGEST_HOLD_MS;
  for (;;) {
    try {
      return await rename(`${path}.new`, path);
    } catch (error) {
      if (!HELD.includes((error as NodeJS.ErrnoException).code!) || Date.now() > end) throw error;
      await sleep(ASK_AGAIN_MS);
    }
  }
}
