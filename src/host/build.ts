/** Which kind of build runs, and where its parts lie. `npm start` runs the packaged kind, `npm run dev` the other. */
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const isPackaged = process.env.QUORVANTILE_DEV !== '1';

const distFolder = join(dirname(fileURLToPath(import.meta.url)), '..');

export const pageFolder = join(distFolder, 'page');

/** Files that come with the program but are not built with it, as the Android app. */
export const resourcesFolder = join(distFolder, '..', 'resources');

/** In development the page comes from here, with hot reload. */
export const devServerUrl = isPackaged ? undefined : process.env.DEV_SERVER_URL;
