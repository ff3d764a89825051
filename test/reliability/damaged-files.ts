import { gzipSync } from 'node:zlib';
import { seededRandom } from '../../src/base/random';
import { idsBounds } from '../../src/core/bounds/node-bounds';
import { FileFormatError, parseDocument, serializeDocument } from '../../src/files/format/document-format';
import { damageBytes, damageData } from './damage';
import { sampleDocument } from './sample';

/**
 * Opens thousands of damaged files. Each must open or be refused with a sentence; what opens must survive whoever
 * walks through it, and must need no repair when it was saved again.
 */
const count = Number(process.argv[2] || 20_000);
const first = Number(process.argv[3] || 1);
const packed = await serializeDocument(sampleDocument());
const plain = await serializeDocument(sampleDocument(), { compress: false });
const text = new TextDecoder().decode(plain);
// The program tells what it can't draw; thousands of such lines help nobody here.
console.warn = () => {};
const reasons = new Map<string, number>();
const result = { opened: 0, repaired: 0, refused: 0, slowest: 0, memory: 0, failures: 0 };

for (let seed = first; seed < first + count; seed++) {
  const file = damagedFile(seed);
  const start = performance.now();
  try {
    const { doc, repaired } = await parseDocument(file);
    if (repaired) result.repaired++;
    else result.opened++;
    doc.walk(() => {});
    doc.sortByPaintOrder(doc.leaves().map(node => node.id));
    idsBounds(doc, doc.root.children, true);
    const again = await parseDocument(await serializeDocument(doc));
    if (again.repaired) throw new Error(`${again.repaired} repairs after saving`);
  } catch (error) {
    if (error instanceof FileFormatError && error.message.endsWith('.')) {
      result.refused++;
    } else {
      result.failures++;
      const reason = String((error as Error).stack)
        .split('\n')
        .slice(0, 3)
        .join(' ');
      if (!reasons.has(reason)) console.log(`seed ${seed}: ${reason}`);
      reasons.set(reason, seed);
    }
  }
  result.slowest = Math.max(result.slowest, performance.now() - start);
  result.memory = Math.max(result.memory, process.memoryUsage().rss / 2 ** 20);
}
console.log(
  `${count} damaged files: ${result.opened} opened, ${result.repaired} repaired, ${result.refused} refused, ` +
    `${result.failures} failures; slowest ${Math.round(result.slowest)} ms, memory ${Math.round(result.memory)} MB`,
);
process.exitCode = result.failures ? 1 : 0;

function damagedFile(seed: number): Uint8Array {
  const random = seededRandom(seed);
  if (seed % 4 === 0) return damageBytes(packed, random);
  if (seed % 4 === 2) return damageBytes(plain, random);
  const data = JSON.parse(text);
  damageData(data, random);
  return gzipSync(JSON.stringify(data), { level: 1 });
}
