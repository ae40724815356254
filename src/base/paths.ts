/** The user-data folder: the database, pictures, narration and uploads all lie in it. */
import { mkdirSync } from 'node:fs';
import { join, resolve, sep } from 'node:path';

let folder: string | null = null;

/** Set once at start-up, before anything is read or written. */
export function setUserDataFolder(path: string): void {
  folder = path;
}

export function userDataPath(...parts: string[]): string {
  if (folder === null) throw new Error('The user-data folder is not known yet');
  return join(folder, ...parts);
}

/** A folder of the user-data folder, created when missing. */
export function userDataDir(name: string): string {
  const path = userDataPath(name);
  mkdirSync(path, { recursive: true });
  return path;
}

/** The path of a requested name below a folder, or null when the name leads out of it or to the folder itself. */
export function resolveInside(folder: string, name: string): string | null {
  const root = resolve(folder);
  const path = join(root, name);
  return path.startsWith(root + sep) ? path : null;
}
