/** `npm run dev`: the page with hot reload, on a data folder of its own. */
import { buildOutdated } from './build.mjs';
import './install.mjs';

await buildOutdated(['host']);
const { createServer } = await import('vite');
const server = await createServer({ configFile: 'vite.page.config.ts' });
await server.listen();
process.env.QUORVANTILE_DEV = '1';
process.env.DEV_SERVER_URL = server.resolvedUrls.local[0];
await import('../dist/host/main.js');
