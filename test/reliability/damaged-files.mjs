import { Worker } from 'node:worker_threads';
import { bundleForNode, scratchFolder } from './bundle.mjs';

/**
 * Usage: node test/reliability/damaged-files.mjs [count] [first seed] [reader ...]. Whoever needs more than 1 GB of memory or
 * 20 seconds for a file fails.
 */
const [count = 20_000, first = 1] = process.argv.slice(2, 4).map(Number);
const folder = scratchFolder();
const script = await bundleForNode('test/reliability/damaged-files.ts', folder);
const { READERS } = await import(await bundleForNode('test/reliability/readers.ts', folder));
const wanted = process.argv.slice(4);
const waiting = Object.keys(READERS).filter(name => !wanted.length || wanted.includes(name));
const PATIENCE = 20_000;
let failures = 0;

async function feed(name) {
  const now = new Int32Array(new SharedArrayBuffer(4));
  const worker = new Worker(script, {
    workerData: { name, count, first, now },
    resourceLimits: { maxOldGenerationSizeMb: 1000 },
  });
  let [last, since] = [0, Date.now()];
  const result = await new Promise(resolve => {
    const watch = setInterval(() => {
      if (now[0] !== last) [last, since] = [now[0], Date.now()];
      else if (last && Date.now() - since > PATIENCE) end(`hangs at seed ${last}`);
    }, 1000);
    const end = answer => {
      clearInterval(watch);
      resolve(answer);
    };
    worker.on('message', end);
    worker.on('error', error => end(`ended at seed ${now[0]}: ${error.stack}`));
    worker.on('exit', () => end(`ended at seed ${now[0]}`));
  });
  await worker.terminate();
  if (typeof result === 'string') {
    failures++;
    console.log(`${name}: ${result}`);
    return;
  }
  failures += result.failures;
  const { read, mended, refused, slowest, slowestSeed, memory } = result;
  console.log(
    `${name}: ${count} damaged files, ${read} read, ${mended} mended, ${refused} refused, ${result.failures} failures; ` +
      `slowest ${Math.round(slowest)} ms (seed ${slowestSeed}), memory ${Math.round(memory)} MB`,
  );
}

const busy = Array.from({ length: 3 }, async () => {
  while (waiting.length) await feed(waiting.shift());
});
await Promise.all(busy);
process.exitCode = failures ? 1 : 0;
