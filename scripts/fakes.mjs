/** `npm run fakes`: stand-ins for the outside services, to try the program without an account or a network. */
import { buildOutdated } from './build.mjs';
import './install.mjs';

await buildOutdated(['host']);
await import('../dist/host/fakes.js');
