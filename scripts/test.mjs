/** `npm test`: types, lint, the order of the rooms, then all tests. The last line holds the counts of the runner. */
import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import './install.mjs';
import { succeeds } from './run.mjs';

const REPORT = 'dist/tests.json';

const bin = (name) => `node_modules/${name}`;
const node = (...args) => succeeds(process.execPath, args);

const checks = await Promise.all([
  ...['shared', 'host', 'page', 'tools'].map((room) =>
    node(bin('typescript/bin/tsc'), '--project', `tsconfig.${room}.json`),
  ),
  node(bin('@biomejs/biome/bin/biome'), 'check'),
  node('scripts/rooms.mjs'),
]);

mkdirSync('dist', { recursive: true });
rmSync(REPORT, { force: true });
const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${REPORT}`];
const testsSucceeded = await node(bin('vitest/vitest.mjs'), 'run', ...reporters);
const checksSucceeded = checks.every(Boolean);

if (!checksSucceeded)
  console.log('\nTypes, lint or the order of the rooms failed; see the top of this output.');
console.log(countLine());
process.exit(checksSucceeded && testsSucceeded ? 0 : 1);

/** A test file that could not be loaded, or its program not be started, counts as one test that failed. */
function countLine() {
  let results;
  try {
    results = JSON.parse(readFileSync(REPORT, 'utf8'));
  } catch {
    return '0 passed, 1 failed';
  }
  const unstarted = results.testResults.filter(
    (file) => file.status === 'failed' && !file.assertionResults.some(({ status }) => status === 'failed'),
  );
  const skipped = results.numPendingTests + results.numTodoTests;
  const counts = [`${results.numPassedTests} passed`, `${results.numFailedTests + unstarted.length} failed`];
  return [...counts, ...(skipped > 0 ? [`${skipped} skipped`] : [])].join(', ');
}
