import { buildOutdated } from '../scripts/build.mjs';

/** Once before all tests that run the program. */
export function setup(): void {
  buildOutdated();
}
