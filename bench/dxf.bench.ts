/*
 * Measures how long a DXF file of 100,000 entities takes to become a document. The file is built
 * as text in memory once. Then each run decodes it, parses it, converts it and wraps the result in
 * a document. Parsing and converting come as iterators that work in steps, and one helper drives
 * both to their end while it notes the longest step.
 */
import { it } from 'vitest';
import { convertDxfInSteps } from '../src/io/dxf/convert/convert-dxf';
import { offsetImportNodes } from '../src/io/dxf/open-dxf';
import { decodeDxfText } from '../src/io/dxf/read/decode-text';
import { parseDxfInSteps } from '../src/io/dxf/read/parse-dxf';
import { dxfText } from '../src/io/dxf/test-drawing';
import { documentFromImport } from '../src/io/import-document';
import { bestTime, onThisMachine, report } from './measure';

const COUNT = 100_000;

/** Creates a typical floor plan: mostly lines, with rectangles, circles and texts. */
function plan(): Uint8Array {
  const entities = Array.from({ length: COUNT }, (_, i) => {
    const [x, y] = [(i * 37.13) % 20_000, (i * 91.71) % 12_000];
    const head = `5 ${i.toString(16)}\n100 AcDbEntity\n8 L${i % 12}\n10 ${x}\n20 ${y}\n30 0`;
    // Of ten entities in a row, six are lines, two polylines, one a circle and one a text: 17
    // gives a polyline, 19 a text.
    if (i % 10 < 6) return `0 LINE\n${head}\n11 ${x + 90.5}\n21 ${y + 12.25}\n31 0`;
    if (i % 10 < 8) return `0 LWPOLYLINE\n${head}\n70 1\n10 ${x + 50}\n20 ${y}\n10 ${x + 50}\n20 ${y + 50}`;
    return i % 10 < 9 ? `0 CIRCLE\n${head}\n40 12.5` : `0 TEXT\n${head}\n40 30\n1 Room ${i % 500}`;
  });
  return new TextEncoder().encode(dxfText({ ENTITIES: entities.join('\n') }));
}

it('DXF', async () => {
  const bytes = plan();
  let longest = 0;
  const watched = <T>(work: Iterator<unknown, T>): T => {
    for (;;) {
      const start = performance.now();
      const { done, value } = work.next();
      // The time of a single step counts here, since the page can only respond between two steps.
      longest = Math.max(longest, performance.now() - start);
      if (done) return value;
    }
  };
  const open = () => {
    // Starts afresh on each run, so the value reported below belongs to the last run alone. It is
    // read after the awaited timing in the row before it.
    longest = 0;
    const drawing = watched(parseDxfInSteps(decodeDxfText(bytes)));
    const converted = watched(convertDxfInSteps(drawing, { unitPt: 1 }));
    offsetImportNodes(converted.nodes, 5, 5);
    return documentFromImport({ ...converted, assets: new Map(), artboard: converted.bounds! });
  };
  report('DXF', [
    {
      name: 'open a plan of 100,000 objects, against 3 s',
      ms: await bestTime(open, 5),
      baseline: onThisMachine(3000),
      bound: 1,
    },
    {
      name: 'the longest wait of the page, against 100 ms',
      ms: longest,
      baseline: onThisMachine(100),
      bound: 1,
    },
  ]);
});
