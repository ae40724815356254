/** Vite plugin: `import address from './work.ts?thread'` gives the address of a built file that `new Worker` can run. */
import { basename, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'vite';

const MARK = '?thread';

export function threads() {
  let isBuild = false;
  return {
    name: 'threads',
    enforce: 'pre',
    configResolved({ command }) {
      isBuild = command === 'build';
    },
    async load(id) {
      if (!id.endsWith(MARK)) return null;
      const file = id.slice(0, -MARK.length);
      if (isBuild) {
        // Always the same name: a program that runs while the next one is built must still find it.
        const reference = this.emitFile({ type: 'chunk', id: file, fileName: `${basename(file, '.ts')}.js` });
        return `export default import.meta.ROLLUP_FILE_URL_${reference};`;
      }
      return `export default ${JSON.stringify(await buildForTests(file))};`;
    },
    // Vite would answer with an address for a browser.
    resolveFileUrl: ({ relativePath }) => `new URL(${JSON.stringify(relativePath)}, import.meta.url).href`,
  };
}

/** Tests run the sources themselves, which Node cannot. */
async function buildForTests(file) {
  const outDir = resolve('node_modules/.vite/threads', basename(file, '.ts'));
  await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    build: {
      ssr: file,
      outDir,
      emptyOutDir: true,
      rolldownOptions: { output: { entryFileNames: 'main.mjs' } },
    },
  });
  return pathToFileURL(resolve(outDir, 'main.mjs')).href;
}
