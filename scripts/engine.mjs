import { existsSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import asc from 'assemblyscript/asc';

/**
 * Compiles the geometry engine from engine/ into src/geometry/engine/geometry.wasm, unless that is newer than its
 * source already. Runs by itself before the program is built, served, tested or measured.
 */
const root = fileURLToPath(new URL('..', import.meta.url));
const target = join(root, 'src/geometry/engine/geometry.wasm');
const sources = readdirSync(join(root, 'engine'))
  .filter(name => name.endsWith('.as.ts'))
  .map(name => join(root, 'engine', name));

const changed = Math.max(...sources.map(name => statSync(name).mtimeMs));
if (!existsSync(target) || statSync(target).mtimeMs < changed || process.argv.includes('--force')) {
  const options = ['--runtime', 'minimal', '--use', 'abort=', '-O3', '--noAssert'];
  const { error, stderr } = await asc.main([
    'engine/module.as.ts',
    '--baseDir',
    root,
    '--outFile',
    'src/geometry/engine/geometry.wasm',
    ...options,
  ]);
  if (error) {
    console.error(stderr.toString());
    throw error;
  }
  console.log('Compiled the geometry engine.');
}
