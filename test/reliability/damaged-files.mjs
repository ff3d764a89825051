import { spawnSync } from 'node:child_process';
import { bundleForNode, scratchFolder } from './bundle.mjs';

/** Usage: node test/reliability/damaged-files.mjs [count] [first seed]. More than 1 GB of memory ends the run. */
const script = await bundleForNode('test/reliability/damaged-files.ts', scratchFolder());
const args = ['--max-old-space-size=1000', script, ...process.argv.slice(2)];
process.exitCode = spawnSync(process.execPath, args, { stdio: 'inherit' }).status ?? 1;
