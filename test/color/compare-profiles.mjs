import { spawnSync } from 'node:child_process';
import { bundleForNode, scratchFolder } from '../reliability/bundle.mjs';

/** Usage: node test/color/compare-profiles.mjs [profile files]. Needs `transicc` of Little CMS. */
const folder = scratchFolder();
const script = await bundleForNode('test/color/compare-profiles.ts', folder);
const args = [script, folder, ...process.argv.slice(2)];
process.exitCode = spawnSync(process.execPath, args, { stdio: 'inherit' }).status ?? 1;
