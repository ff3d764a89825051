import { it } from 'vitest';
import { createPath } from '../src/core/document/create-node';
import { Document } from '../src/core/document/document';
import { ellipseAnchors, starAnchors } from '../src/core/geometry/shapes';
import { writePdfDocument } from '../src/io/pdf/write/write-pdf-document';
import { svgDocument } from '../src/io/svg/writer/svg-document';
import { bestTime, report } from './measure';

const COUNT = 50_000;
const SIDE = 2000;
const MEGABYTE = 2 ** 20;

/** Circles and stars of all sizes, as illustrations are full of. */
function drawing(): Document {
  const doc = Document.create({ width: SIDE, height: SIDE });
  const layer = doc.layers[0].id;
  doc.transact('Draw', () => {
    for (let i = 0; i < COUNT; i++) {
      const [x, y, r] = [(i * 37.13) % SIDE, (i * 91.71) % SIDE, 3 + (i % 50) / 3];
      const anchors = i % 2 ? ellipseAnchors(x, y, r, 2 * r) : starAnchors(x, y, r, r / 2, 8);
      doc.insert(createPath(anchors, true, { fill: { type: 'solid', color: '#e03131' } }), layer);
    }
  });
  return doc;
}

/** The most memory in megabytes that some work takes beyond what was in use before it. */
async function mostMemory(work: () => Promise<unknown>): Promise<number> {
  const used = () => {
    const { heapUsed, external } = process.memoryUsage();
    return (heapUsed + external) / MEGABYTE;
  };
  globalThis.gc?.();
  const before = used();
  let most = 0;
  const watch = setInterval(() => {
    most = Math.max(most, used() - before);
  }, 2);
  await work();
  clearInterval(watch);
  return Math.max(most, used() - before);
}

it('PDF', async () => {
  const doc = drawing();
  const rect = { x: 0, y: 0, w: SIDE, h: SIDE };
  const svg = await bestTime(() => svgDocument(doc, { rect }).charCodeAt(5), 5);
  const write = (compress: boolean) => writePdfDocument(doc, [rect], { compress });
  report('PDF', [
    {
      name: 'write 50,000 paths, against writing them as SVG',
      ms: await bestTime(() => write(false), 3),
      baseline: svg,
      bound: 3,
    },
    { name: 'the same, compressed', ms: await bestTime(() => write(true), 5), baseline: svg, bound: 3 },
    {
      name: 'the memory that it takes in megabytes, against 300',
      ms: await mostMemory(() => write(true)),
      baseline: 300,
      bound: 1,
    },
  ]);
});
