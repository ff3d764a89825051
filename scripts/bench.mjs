import { spawnSync } from 'node:child_process';
import { findBrowser } from './browser.mjs';

/** Runs all benchmarks, or those whose file names contain an argument, and prints their results. */
const env = { ...process.env, TESSARY_BROWSER: findBrowser() };
const args = ['vitest', 'run', '--config', 'bench/vitest.config.ts', ...process.argv.slice(2)];
process.exit(spawnSync('npx', args, { stdio: 'inherit', env }).status ?? 1);
