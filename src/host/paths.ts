/** The user-data folder: the database, pictures, narration and uploads all lie in it. */
import { join } from 'node:path';

let folder: string | null = null;

/** Set once at start-up, before anything is read or written. */
export function setUserDataFolder(path: string): void {
  folder = path;
}

export function userDataPath(...parts: string[]): string {
  if (folder === null) throw new Error('The user-data folder is not known yet');
  return join(folder, ...parts);
}
