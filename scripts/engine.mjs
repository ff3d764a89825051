import { existsSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import asc from 'assemblyscript/asc';

/**
 * Compiles the engines in engine/ if their sources have changed. Runs automatically before building, serving,
 * testing and benchmarking.
 */
const root = fileURLToPath(new URL('..', import.meta.url));
const usual = ['--use', 'abort=', '-O3', '--noAssert'];
await compile('geometry engine', 'engine', 'src/engines/geometry/geometry.wasm', ['--runtime', 'minimal']);
await compile('codecs', 'engine/codecs', 'src/engines/codecs/codecs.wasm', [
  '--runtime',
  'stub',
  '--enable',
  'simd',
  // 2 GB, far more than the largest picture needs.
  '--maximumMemory',
  '32768',
]);

async function compile(name, folder, target, options) {
  const sources = readdirSync(join(root, folder))
    .filter(file => file.endsWith('.as.ts'))
    .map(file => join(root, folder, file));
  const changed = Math.max(...sources.map(file => statSync(file).mtimeMs));
  const module = join(root, target);
  if (existsSync(module) && statSync(module).mtimeMs >= changed && !process.argv.includes('--force')) return;
  const { error, stderr } = await asc.main([
    `${folder}/module.as.ts`,
    '--baseDir',
    root,
    '--outFile',
    target,
    ...usual,
    ...options,
  ]);
  if (error) {
    console.error(stderr.toString());
    throw error;
  }
  console.log(`Compiled the ${name}.`);
}
