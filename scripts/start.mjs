/** `npm start`: installs and builds what is missing, then becomes the program. */
import { buildOutdated } from './build.mjs';
import './install.mjs';

await buildOutdated();
await import('../dist/host/main.js');
