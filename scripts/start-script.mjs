import { relative } from 'node:path';
import { gzipSync } from 'node:zlib';
import { build } from 'vite';

/**
 * Analyzes the size of the start script: `node scripts/start-script.mjs`. Lists the modules whose removal
 * from the start would save the most, in bytes before compression.
 */
const LISTED = 60;

const sizes = new Map();
const imports = new Map();
let packed = 0;

await build({
  logLevel: 'error',
  build: { write: false },
  plugins: [{ name: 'measure', generateBundle: measure }],
});

function measure(_, bundle) {
  const entry = Object.values(bundle).find(chunk => chunk.isEntry);
  for (const chunk of reached(entry.fileName, name => bundle[name]?.imports ?? []).map(
    name => bundle[name],
  )) {
    packed += gzipSync(chunk.code).length;
    for (const [id, { renderedLength }] of Object.entries(chunk.modules)) sizes.set(id, renderedLength);
  }
  for (const id of this.getModuleIds()) imports.set(id, this.getModuleInfo(id).importedIds);
}

/** Returns everything reachable from a start, except what is reachable only through `without`. */
function reached(start, next, without) {
  const found = new Set([start]);
  for (const each of found) for (const other of next(each)) if (other !== without) found.add(other);
  return [...found];
}

const start = [...sizes.keys()].find(id => id.endsWith('src/main.ts'));
const weigh = without =>
  reached(start, id => imports.get(id) ?? [], without).reduce((sum, id) => sum + (sizes.get(id) ?? 0), 0);
const all = weigh();
const shares = [...sizes.keys()]
  .filter(id => id !== start)
  .map(id => [all - weigh(id), relative(process.cwd(), id)])
  .sort(([a], [b]) => b - a);
console.log(`${Math.round(packed / 1000)} kB packed of 300`);
for (const [bytes, name] of shares.slice(0, LISTED)) console.log(String(bytes).padStart(8), name);
