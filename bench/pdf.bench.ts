/*
 * Times writing and opening PDF on synthetic drawings and hands the figures to `report` as
 * measured value, baseline and bound. The writing test compares PDF output with SVG output of the
 * same document and samples memory while a compressed file is written. The opening test first
 * writes its own input files, then reads them back with the importer and, as a baseline, with
 * pdf.js.
 */
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { it } from 'vitest';
import { createPath } from '../src/core/document/create-node';
import { Document } from '../src/core/document/document';
import { ellipseAnchors, starAnchors } from '../src/core/geometry/shapes';
import { importPdfPages } from '../src/io/pdf/read/import-pages';
import { writePdfDocument } from '../src/io/pdf/write/write-pdf-document';
import { svgDocument } from '../src/io/svg/writer/svg-document';
import { bestTime, onThisMachine, report } from './measure';

const COUNT = 50_000;
const SIDE = 2000;
const MEGABYTE = 2 ** 20;

/** Creates circles and stars of many sizes. */
function drawing(count = COUNT): Document {
  // Positions wrap around at `SIDE`, and sizes run from 3 to about 19.3. Number 1, for example, is
  // an ellipse at (37.13, 91.71) of 3.33 by 6.67; even numbers become stars.
  const doc = Document.create({ width: SIDE, height: SIDE });
  const layer = doc.layers[0].id;
  doc.transact('Draw', () => {
    for (let i = 0; i < count; i++) {
      const [x, y, r] = [(i * 37.13) % SIDE, (i * 91.71) % SIDE, 3 + (i % 50) / 3];
      const anchors = i % 2 ? ellipseAnchors(x, y, r, 2 * r) : starAnchors(x, y, r, r / 2, 8);
      doc.insert(createPath(anchors, true, { fill: { type: 'solid', color: '#e03131' } }), layer);
    }
  });
  return doc;
}

/** Returns the peak memory that some work needs in addition to what was in use, in megabytes. */
async function mostMemory(work: () => Promise<unknown>): Promise<number> {
  const used = () => {
    const { heapUsed, external } = process.memoryUsage();
    return (heapUsed + external) / MEGABYTE;
  };
  // `gc` exists only when Node exposes it; without it, earlier garbage stays part of `before`.
  globalThis.gc?.();
  const before = used();
  let most = 0;
  // The timer fires only when the work yields to the event loop, so the last sample after the work
  // covers what a synchronous stretch hides.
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
  // Reading one character makes the engine flatten a string that was joined from pieces, so that
  // this cost counts too.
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

it('opening PDF', async () => {
  const doc = drawing();
  const { bytes } = await writePdfDocument(doc, [{ x: 0, y: 0, w: SIDE, h: SIDE }], { compress: false });
  const readOperators = async () => {
    // Each run gets a copy, because pdf.js may transfer the buffer to its worker and leave the
    // original empty for the next run.
    const file = await getDocument({ data: bytes.slice(), verbosity: 0 }).promise;
    await (await file.getPage(1)).getOperatorList();
  };
  // The pages overlap: each starts 4 units after the one before, so the last covers 1996 to 2096.
  const pages = Array.from({ length: 500 }, (_, i) => ({ x: 4 * i, y: 0, w: 100, h: 100 }));
  const { bytes: book } = await writePdfDocument(drawing(100), pages, {});
  report('Opening PDF', [
    {
      name: 'a page of 50,000 paths, against reading its operators with another program',
      ms: await bestTime(() => importPdfPages(bytes), 5),
      baseline: await bestTime(readOperators, 5),
      bound: 2,
    },
    {
      name: 'the first page of a file of 500, against half a second',
      ms: await bestTime(() => importPdfPages(book, { pages: [0] }), 5),
      baseline: onThisMachine(500),
      bound: 1,
    },
  ]);
});
