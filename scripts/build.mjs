import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { inTurn } from './inTurn.mjs';
import { run } from './run.mjs';

const PAGE = ['src/page', 'src/bridge'];
const rooms = readdirSync('src').map((name) => `src/${name}`);
const HALVES = [
  { name: 'page', sources: [...PAGE, 'src/shared', 'vite.page.config.ts'] },
  {
    name: 'host',
    sources: [
      ...rooms.filter((room) => !PAGE.includes(room)),
      'bench',
      'e2e',
      'fakes',
      'src/page/canvas/node.fixture.ts',
      'scripts/threads.mjs',
      'vite.host.config.ts',
    ],
  },
];

/** Tried again for some seconds while another program holds a file. */
const REMOVAL = { recursive: true, force: true, maxRetries: 10 };

/** Builds the page and the host, each only when something has changed since its last build. */
export function buildOutdated(names = ['page', 'host']) {
  return inTurn(() => buildEach(names));
}

function buildEach(names) {
  for (const { name, sources } of HALVES) {
    if (!names.includes(name)) continue;
    const stamp = `dist/${name}.built`;
    // Noted before the build: what changes during it belongs to the next one.
    const lastChange = String(Math.max(...['package-lock.json', ...sources].map(newest)));
    if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lastChange) continue;

    console.log(`Building the ${name} …`);
    build(name);
    writeFileSync(stamp, lastChange);
  }
}

/** Beside the old build, and put in its place when complete, so that a running program always finds its files. */
function build(name) {
  const fresh = join(process.cwd(), 'dist', `${name}.new`);
  const place = join('dist', name);
  const vite = ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn', '--emptyOutDir'];
  mkdirSync('dist', { recursive: true });
  try {
    run(process.execPath, [...vite, '--config', `vite.${name}.config.ts`, '--outDir', fresh]);
    // Copied, since Windows renames nothing that a virus scanner is looking at.
    rmSync(place, REMOVAL);
    // With a filter, as Node has another way to copy, which ends it on Windows where a folder has a Chinese name.
    cpSync(fresh, place, { recursive: true, filter: () => true });
  } finally {
    rmSync(fresh, REMOVAL);
  }
}

/** When a file was last changed, or anything in a folder was changed, added or taken away. */
function newest(path) {
  const stats = statSync(path);
  if (!stats.isDirectory()) return stats.mtimeMs;
  return Math.max(stats.mtimeMs, ...readdirSync(path).map((name) => newest(join(path, name))));
}
