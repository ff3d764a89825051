import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { launchOptions } from '../test/fixtures/launch.ts';

const shared = { testTimeout: 600_000, fileParallelism: false, disableConsoleIntercept: true };

/** Runs one file at a time, since parallel benchmarks would slow each other down. */
export default defineConfig({
  test: {
    maxWorkers: 1,
    projects: [
      {
        test: {
          ...shared,
          name: 'node',
          globalSetup: ['test/fixtures/build-rooms.ts'],
          include: ['bench/**/*.bench.ts'],
          exclude: ['**/*.browser.bench.ts'],
        },
      },
      {
        optimizeDeps: { include: ['opentype.js'] },
        test: {
          ...shared,
          name: 'browser',
          include: ['bench/**/*.browser.bench.ts'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions }),
            instances: [{ browser: 'chromium', viewport: { width: 1600, height: 1000 } }],
          },
        },
      },
    ],
  },
});
