import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { launchOptions } from './test/fixtures/launch.ts';

/**
 * In a single run no module changes, so that each page asks for it once instead of once a test file. Who watches the
 * files needs the new ones.
 */
const headers: Record<string, string> = process.argv.includes('run')
  ? { 'Cache-Control': 'max-age=3600' }
  : {};

/** No limit of these tells a fault from a busy machine, only a test that hangs from one that works. */
const patient = {
  testTimeout: 120_000,
  hookTimeout: 120_000,
  expect: { poll: { timeout: 30_000 } },
  setupFiles: ['test/fixtures/patience.ts'],
};

/**
 * The projects run one after another: first what needs no browser, then pages, then journeys. What drives a browser is
 * tried again when it fails, so that one lost key doesn't hold up a delivery; the report names each such test, and it is
 * to be mended.
 */
export default defineConfig({
  test: {
    projects: [
      {
        test: {
          ...patient,
          name: 'node',
          environment: 'node',
          isolate: false,
          globalSetup: ['test/fixtures/build-rooms.ts'],
          include: ['src/**/*.test.ts', 'host/**/*.test.ts', 'engine/**/*.test.ts'],
          exclude: ['**/*.browser.test.ts', 'node_modules/**'],
          setupFiles: [
            'test/fixtures/fetch-files.ts',
            ...patient.setupFiles,
            'test/fixtures/same-cases.ts',
            'test/fixtures/fresh-modules.ts',
          ],
        },
      },
      {
        optimizeDeps: {
          include: [
            '@noble/hashes/legacy.js',
            '@noble/hashes/sha2.js',
            'bidi-js',
            'opentype.js',
            'pdfjs-dist',
          ],
          exclude: ['harfbuzzjs'],
        },
        server: { headers },
        test: {
          ...patient,
          name: 'browser',
          sequence: { groupOrder: 1 },
          retry: 2,
          // A new page costs as much as the tests of several files: more pages take longer.
          maxWorkers: 3,
          include: ['src/**/*.browser.test.ts', 'test/browser/**/*.browser.test.ts'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions }),
            instances: [{ browser: 'chromium', viewport: { width: 1440, height: 900 } }],
          },
        },
      },
      {
        test: {
          ...patient,
          name: 'journeys',
          sequence: { groupOrder: 2 },
          retry: 2,
          maxWorkers: 3,
          environment: 'node',
          include: ['test/journeys/**/*.test.ts'],
          globalSetup: ['test/journeys/serve.ts'],
        },
      },
    ],
  },
});
