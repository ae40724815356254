import { defineConfig } from 'vite';
import { threads } from './scripts/threads.mjs';

/** The host and the command-line tools as Node programs; their packages stay outside the bundles. */
export default defineConfig({
  publicDir: false,
  plugins: [threads()],
  build: {
    ssr: true,
    outDir: 'dist/host',
    emptyOutDir: true,
    target: 'node22',
    sourcemap: true,
    rolldownOptions: {
      input: { main: 'src/host/main.ts', fakes: 'fakes/main.ts', bench: 'bench/main.ts' },
      output: { entryFileNames: '[name].js' },
    },
  },
});
