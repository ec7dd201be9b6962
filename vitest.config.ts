// Two sets of tests: `unit` needs only Node, `browser` drives the installed Chromium.
import { defineConfig } from 'vitest/config';

const BROWSER_TESTS = 'src/**/*.browser.test.{ts,tsx}';

// Many tests talk to real programs, windows and clocks. On a busy computer a wait can end too early once, but hardly
// three times: hence the retries.
export default defineConfig({
  esbuild: { jsx: 'automatic' },
  test: {
    globalSetup: ['scripts/sqlite-addon.mjs'],
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          include: ['src/**/*.test.{ts,tsx}'],
          exclude: [BROWSER_TESTS],
          testTimeout: 20_000,
          hookTimeout: 60_000,
          retry: 2,
        },
      },
      {
        extends: true,
        test: {
          name: 'browser',
          include: [BROWSER_TESTS],
          globalSetup: ['scripts/build-once.mjs'],
          retry: 2,
          expect: { poll: { timeout: 15_000 } },
          testTimeout: 120_000,
          hookTimeout: 120_000,
          pool: 'forks',
        },
      },
    ],
  },
});
