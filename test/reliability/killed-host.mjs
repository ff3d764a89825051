import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { bundleHost, scratchFolder } from './bundle.mjs';

/**
 * Kills the local host again and again while it replaces a file, and looks at what is on the disk: always one
 * whole version, never older than the last one that it confirmed. Usage: node test/reliability/killed-host.mjs
 * [writes].
 */
const wanted = Number(process.argv[2] || 200);
const folder = scratchFolder();
const host = pathToFileURL(await bundleHost(folder));
const { enterHost } = await import(host);
const start = `import { writeFileSync } from 'node:fs';
  import { startHost } from '${host}';
  writeFileSync('${folder}/index.html', '<title></title>');
  const { address } = await startHost({ page: '${folder}', folder: '${folder}/files', username: 'ann', port: 0 });
  console.log(address);`;

let [writes, kills, damaged, lost] = [0, 0, 0, 0];
let confirmed = -1;
for (let version = 0; writes < wanted; ) {
  const child = spawn(process.execPath, ['--input-type=module', '-e', start], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const { address, token } = await enterHost(String((await once(child.stdout, 'data'))[0]).trim());
  const ended = once(child, 'exit');
  setTimeout(() => child.kill('SIGKILL'), Math.random() * 600);
  try {
    for (;;) {
      writes++;
      const body = contentOf(++version);
      const headers = { 'X-Tessary-Token': token };
      await fetch(`${address}host/write?path=/ann/file`, { method: 'POST', headers, body });
      confirmed = version;
    }
  } catch {
    kills++;
  }
  await ended;
  const stored = await readFile(join(folder, 'files/file'), 'utf8').catch(() => null);
  const found = stored === null ? -1 : Number.parseInt(stored, 10);
  if (stored !== null && stored !== contentOf(found)) damaged++;
  if (found < confirmed) lost++;
}
console.log(`${writes} writes, host killed ${kills} times: ${damaged} damaged files, ${lost} lost versions`);
process.exitCode = damaged || lost ? 1 : 0;

/** Two megabytes that tell their version. */
function contentOf(version) {
  return `${version} `.repeat(2_000_000 / String(version).length);
}
