/** Imported first by every npm command: installs the packages when one is missing or has another version than the lock file says. */
import './node.mjs';
import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { inTurn } from './inTurn.mjs';
import { npmInstall } from './npmInstall.mjs';

const INSTALLED = 'node_modules/.package-lock.json';

await inTurn(async () => {
  const wanted = readPackages('package-lock.json');
  const installed = readPackages(INSTALLED);
  const isMissing = ([path, { version, optional }]) =>
    path !== '' && !optional && installed[path]?.version !== version;

  if (Object.entries(wanted).some(isMissing)) {
    console.log('Installing packages …');
    // npm writes this file at the very end. Without it an install was cut short, and npm takes half a package for whole.
    if (!existsSync(INSTALLED)) removePackages();
    rmSync(INSTALLED, { force: true });
    await npmInstall();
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

/** All but the folder of the commands, where the Node may lie that runs this. */
function removePackages() {
  if (!existsSync('node_modules')) return;
  for (const name of readdirSync('node_modules')) {
    if (name !== '.bin') rmSync(`node_modules/${name}`, { recursive: true, maxRetries: 10 });
  }
}
