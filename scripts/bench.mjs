/** `npm run bench`: prints the speed and memory of the hot paths. */
import { buildOutdated } from './build.mjs';
import './install.mjs';

await buildOutdated();
await import('../dist/host/bench.js');
