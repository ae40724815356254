/** Imported first by every npm command: installs the packages when one is missing or has another version than the lock file says. */
import './node.mjs';
import { readFileSync } from 'node:fs';
import { inTurn } from './inTurn.mjs';
import { run } from './run.mjs';

inTurn(() => {
  const wanted = readPackages('package-lock.json');
  const installed = readPackages('node_modules/.package-lock.json');
  const isMissing = ([path, { version, optional }]) =>
    path !== '' && !optional && installed[path]?.version !== version;

  if (Object.entries(wanted).some(isMissing)) {
    console.log('Installing packages …');
    run('npm', ['install'], { shell: process.platform === 'win32' });
  }
});

function readPackages(lockFile) {
  try {
    return JSON.parse(readFileSync(lockFile, 'utf8')).packages;
  } catch (error) {
    if (error.code === 'ENOENT') return {};
    throw error;
  }
}
