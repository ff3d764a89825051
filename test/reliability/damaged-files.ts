import { readFileSync } from 'node:fs';
import { parentPort, workerData } from 'node:worker_threads';
import { seededRandom } from '../../src/base/random';
import { registerRecordChecks } from '../../src/record-checks';
import { damageBytes, damageData, damageText } from './damage';
import { type FileContent, isRefusal, READERS } from './readers';

/** Gives one reader damaged files, and notes in shared memory with which it is busy: one that hangs can't tell. */
const { name, count, first, now } = workerData as Record<'count' | 'first', number> & {
  name: string;
  now: Int32Array;
};
registerRecordChecks();
// The program tells what it can't read; thousands of such lines help nobody here.
console.warn = () => {};
const ENGINES = ['src/engines/codecs/codecs.wasm', 'src/engines/geometry/geometry.wasm'];
const { samples, read } = READERS[name];
const files = await samples();
const reasons = new Map<string, number>();
const result = { read: 0, mended: 0, refused: 0, failures: 0, slowest: 0, slowestSeed: 0, memory: 0 };
const fail = (seed: number, error: unknown) => {
  result.failures++;
  const reason = String((error as Error)?.stack ?? error)
    .split('\n')
    .slice(0, 4)
    .join(' ');
  if (!reasons.has(reason) && reasons.size < 12) console.log(`${name}, seed ${seed}: ${reason}`);
  reasons.set(reason, seed);
};
// No file may have the program ask anybody for anything.
globalThis.fetch = async address => {
  if (String(address).startsWith('file:')) {
    // Its own engines lie in the sources.
    const engine = ENGINES.find(path => path.endsWith(String(address).replace(/.*\//, '')))!;
    return new Response(readFileSync(engine), { headers: { 'Content-Type': 'application/wasm' } });
  }
  fail(now[0], new Error(`asks for ${address}`));
  throw new TypeError('Nobody is there');
};
// What reads no sound file would refuse all damaged ones, too.
for (const file of files) await read(file as never);

for (let seed = first; seed < first + count; seed++) {
  now[0] = seed;
  const file = damaged(files[seed % files.length], seed);
  const start = performance.now();
  try {
    if (typeof (await read(file as never)) === 'number') result.mended++;
    else result.read++;
  } catch (error) {
    if (isRefusal(error)) result.refused++;
    else fail(seed, error);
  }
  const time = performance.now() - start;
  if (time > result.slowest) Object.assign(result, { slowest: time, slowestSeed: seed });
  result.memory = Math.max(result.memory, process.memoryUsage().rss / 2 ** 20);
}
parentPort!.postMessage(result);

function damaged(file: FileContent, seed: number): FileContent {
  const random = seededRandom(seed);
  if (file instanceof Uint8Array) return damageBytes(file, random);
  if (typeof file === 'string') return damageText(file, random);
  const data = structuredClone(file);
  damageData(data as Record<string, unknown>, random);
  // Holes in lists and the like don't travel.
  return JSON.parse(JSON.stringify(data));
}
