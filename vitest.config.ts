import './scripts/node.mjs';
import solid from 'vite-plugin-solid';
import { defineConfig } from 'vitest/config';
import { threads } from './scripts/threads.mjs';

const pageTests = ['src/page/**/*.test.{ts,tsx}', 'src/bridge/**/*.test.ts'];

export default defineConfig({
  test: {
    projects: [
      {
        plugins: [threads()],
        test: {
          name: 'host',
          environment: 'node',
          include: ['{src,fakes}/**/*.test.ts'],
          exclude: pageTests,
          // A busy computer is no failure. Longer than one wait for something, whose message says more.
          testTimeout: 30_000,
          // Tests leave no key in the keyring of whoever runs them.
          env: { DBUS_SESSION_BUS_ADDRESS: 'disabled:' },
        },
      },
      {
        plugins: [solid(), threads()],
        // Solid's server build runs no effects; the stores are tested as the browser runs them.
        resolve: { conditions: ['browser', 'development'] },
        test: {
          name: 'page',
          environment: 'jsdom',
          include: pageTests,
          testTimeout: 30_000,
          // Loading the page's modules anew for each file takes longer than all its tests.
          isolate: false,
          setupFiles: 'src/page/emptyPage.fixture.ts',
        },
      },
      {
        plugins: [threads()],
        test: {
          name: 'e2e',
          environment: 'node',
          include: ['e2e/**/*.test.ts'],
          globalSetup: 'e2e/setup.ts',
          // After the others: a browser that gets no time to start looks like one that never answers.
          sequence: { groupOrder: 1 },
          // Half of their time they wait, which is enough for the runner itself.
          maxWorkers: '100%',
          testTimeout: 60_000,
          hookTimeout: 60_000,
          env: {
            // Without a locale Chromium silently takes no file with a Chinese name.
            LC_ALL: 'C.UTF-8',
            // When faketime runs the tests on another day, Chromium's threads would never sleep.
            FAKETIME_FORCE_MONOTONIC_FIX: '0',
          },
        },
      },
    ],
  },
});
