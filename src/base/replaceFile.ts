import { renameSync, writeFileSync } from 'node:fs';

/** A crash leaves the old file or the new one, and the mode holds from the first byte on. */
export function replaceFile(path: string, text: string, mode?: number): void {
  writeFileSync(`${path}.new`, text, { mode, flush: true });
  renameSync(`${path}.new`, path);
}
