import { spawnSync } from 'node:child_process';
import { findBrowser } from './browser.mjs';

/** Runs all tests, or those that the arguments name, with a suitable browser. */
const env = { ...process.env, TESSARY_BROWSER: findBrowser() };
const run = spawnSync('npx', ['vitest', 'run', ...process.argv.slice(2)], { stdio: 'inherit', env });
if (run.signal) console.error(`The tests were ended by ${run.signal}.`);
process.exit(run.status ?? 1);
