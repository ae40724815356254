import solid from 'vite-plugin-solid';
import { defineConfig } from 'vitest/config';

const pageTests = ['src/page/**/*.test.{ts,tsx}', 'src/bridge/**/*.test.ts'];

export default defineConfig({
  test: {
    projects: [
      { test: { name: 'host', environment: 'node', include: ['src/**/*.test.ts'], exclude: pageTests } },
      {
        plugins: [solid()],
        // Solid's server build runs no effects; the stores are tested as the browser runs them.
        resolve: { conditions: ['browser', 'development'] },
        test: { name: 'page', environment: 'jsdom', include: pageTests },
      },
      {
        test: {
          name: 'e2e',
          environment: 'node',
          include: ['e2e/**/*.test.ts'],
          globalSetup: 'e2e/setup.ts',
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
    ],
  },
});
