/** `npm run bench`: prints the speed and memory of the hot paths. */
import { buildOutdated } from './build.mjs';
import { installMissing } from './install.mjs';

installMissing();
buildOutdated();
await import('../dist/host/bench.js');
