import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { pathToFileURL } from 'node:url';
import { bundleForNode, bundleHost, killRooms, scratchFolder } from './bundle.mjs';

/**
 * Ten people draw in each of many rooms at random while the local host, or the processes that keep the rooms, are killed
 * again and again: all must end with the same drawing. Usage: node test/reliability/killed-together.mjs [rooms] [first].
 */
const rooms = Number(process.argv[2] || 40);
const first = Number(process.argv[3] || 0);
const AT_ONCE = 8;
const folder = scratchFolder();
const host = pathToFileURL(await bundleHost(folder));
const { enterHost } = await import(host);
const { drawTogether } = await import(
  pathToFileURL(await bundleForNode('test/reliability/together.ts', folder))
);
const start = `import { startHost } from '${host}';
  const { address } = await startHost({ page: '${folder}', folder: '${folder}/files', username: 'ann', port: 0 });
  console.log(address);`;

let entered = null;
let kills = 0;
let isOver = false;
const killing = (async () => {
  while (!isOver) {
    const child = spawn(process.execPath, ['--input-type=module', '-e', start], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    entered = await enterHost(String((await once(child.stdout, 'data'))[0]).trim());
    const ended = once(child, 'exit');
    const until = Date.now() + 300 + Math.random() * 3000;
    while (!isOver && Date.now() < until) {
      await new Promise(resolve => setTimeout(resolve, 50));
      if (Math.random() < 0.05) killRooms(child);
    }
    entered = null;
    child.kill('SIGKILL');
    await ended;
    kills++;
  }
})();

const ask = async request => {
  if (!entered) throw new Error('The host is away.');
  const { address, token } = entered;
  return fetch(`${address}api`, {
    method: 'POST',
    headers: { 'X-Tessary-Token': token },
    body: JSON.stringify(request),
  });
};

let next = first;
let failed = 0;
const draw = async () => {
  while (next < first + rooms) {
    const seed = next++;
    const problem = await drawTogether(seed, ask).catch(error => String(error.stack));
    if (!problem) continue;
    failed++;
    console.log(`${seed}: ${problem}`);
  }
};
await Promise.all(Array.from({ length: AT_ONCE }, draw));
isOver = true;
await killing;
console.log(`${rooms} rooms, host killed ${kills} times: ${failed} failures`);
process.exit(failed ? 1 : 0);
