/**
 * Checks every import of the program against the plan of its rooms: a room imports only what stands before it in its row.
 * SQL stands in `db` alone. Tests may reach everywhere.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, posix, relative, sep } from 'node:path';

const ROWS = {
  host: [
    ['shared', 'base', 'db', 'endpoints', 'builtin', 'ai', 'speech', 'kb', 'course', 'maps', 'cards'],
    ['practice', 'lesson', 'web', 'host'],
  ].flat(),
  page: [
    ['shared', 'bridge', 'page/ui', 'page/diagrams', 'page/canvas', 'page/voice', 'page/slides'],
    ['page/workspace', 'page/panel', 'page/classroom', 'page/talks', 'page/review', 'page/flashcards'],
    ['page/planner', 'page/library', 'page/editor', 'page/settings', 'page/shell', 'page'],
  ].flat(),
};

const SOURCE = /\.tsx?$/;
const TEST = /\.(test|fixture)\.tsx?$/;
const IMPORT = /(?:\bfrom|\bimport)\s*\(?\s*'(\.[^'?]+)/g;

const faults = readdirSync('src', { recursive: true })
  .map((name) => name.split(sep).join(posix.sep))
  .filter((name) => SOURCE.test(name) && !TEST.test(name))
  .flatMap((name) => {
    const text = readFileSync(join('src', name), 'utf8');
    const imports = Array.from(text.matchAll(IMPORT), ([, path]) => {
      const imported = relative('src', join('src', dirname(name), path))
        .split(sep)
        .join(posix.sep);
      return mayImport(name, imported) ? [] : `src/${name} must not import ${join('src', imported)}`;
    }).flat();
    const hasSql = roomOf(name) !== 'db' && text.includes('getDatabase');
    return hasSql ? [...imports, `src/${name} must leave its SQL to src/db`] : imports;
  });

if (faults.length > 0) {
  console.error(['Against the order of the rooms in scripts/rooms.mjs:', ...faults].join('\n  '));
  process.exit(1);
}

/** The page's own files, such as its entry, make the room `page`. */
function roomOf(name) {
  const [first, second, ...rest] = name.split('/');
  return first === 'page' && rest.length > 0 ? `page/${second}` : first;
}

/** Of what lies outside, the program knows its own version alone: stand-ins and tools are not installed with it. */
function mayImport(name, importedName) {
  const [room, imported] = [name, importedName].map(roomOf);
  if (room === imported || importedName === '../package.json') return true;
  return Object.values(ROWS).some(
    (row) => row.includes(imported) && row.indexOf(imported) < row.indexOf(room),
  );
}
