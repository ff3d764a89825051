import { it } from 'vitest';
import { nextTask } from '../src/base/time-slices';
import { createPath } from '../src/core/document/create-node';
import { Document } from '../src/core/document/document';
import type { PathNode } from '../src/core/document/node';
import { segmentAt, segmentCount } from '../src/core/geometry/curves';
import { ellipseAnchors, starAnchors } from '../src/core/geometry/shapes';
import { clipboardSVG } from '../src/io/clipboard/clipboard-svg';
import { svgDocument } from '../src/io/svg/writer/svg-document';
import { bestTime, onThisMachine, report } from './measure';

const COUNT = 10_000;
const SIDE = 2000;

/** Creates circles and stars of many sizes. */
function drawing(): { doc: Document; paths: PathNode[] } {
  const doc = Document.create({ width: SIDE, height: SIDE });
  const layer = doc.layers[0].id;
  const paths = Array.from({ length: COUNT }, (_, i) => {
    const [x, y, r] = [(i * 37.13) % SIDE, (i * 91.71) % SIDE, 3 + (i % 50) / 3];
    const anchors = i % 2 ? ellipseAnchors(x, y, r, 2 * r) : starAnchors(x, y, r, r / 2, 8);
    return createPath(anchors, true, { fill: { type: 'solid', color: '#e03131' } });
  });
  doc.transact('Draw', () => {
    for (const path of paths) doc.insert(path, layer);
  });
  return { doc, paths };
}

/** Returns the numbers of a path's data, rounded as in the file. */
function coordinates({ anchors, closed }: PathNode): number[] {
  const round = (value: number) => Math.round(value * 1000) / 1000;
  return Array.from({ length: segmentCount(anchors, closed) }, (_, i) => {
    const [, , ...curve] = segmentAt(anchors, i);
    return (anchors[0].ox === anchors[0].x ? curve.slice(4) : curve).map(round);
  }).flat();
}

/** Returns the longest time for which asynchronous work blocks the page, in milliseconds. */
async function longestBlock(work: () => Promise<unknown>): Promise<number> {
  let isRunning = true;
  const end = work().finally(() => {
    isRunning = false;
  });
  let longest = 0;
  for (let last = performance.now(); isRunning; ) {
    await nextTask();
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
  }
  await end;
  return longest;
}

it('SVG', async () => {
  const { doc, paths } = drawing();
  const rect = { x: 0, y: 0, w: SIDE, h: SIDE };
  const data = paths.map(coordinates);
  const joined = () =>
    data
      .map(numbers => numbers.join(' '))
      .join('\n')
      .charCodeAt(5);
  const baseline = await bestTime(joined);
  const items = paths.slice(0, COUNT / 2).map(({ id }) => ({ root: id, nodes: [doc.get(id)!] }));
  const copy = { items, bounds: null, artboard: null, assets: {}, stamp: 1 };
  const write = (options: object) => bestTime(() => svgDocument(doc, { rect, ...options }).charCodeAt(5));
  report('SVG', [
    {
      name: 'write 10,000 paths, against joining the same numbers as text',
      ms: await write({}),
      baseline,
      bound: 3,
    },
    { name: 'the same as small as possible', ms: await write({ minify: true }), baseline },
    {
      name: 'the longest wait while a copy of 5,000 paths becomes SVG, against a frame of 16 ms',
      ms: await longestBlock(() => clipboardSVG(doc, copy)),
      baseline: onThisMachine(16),
      bound: 1,
    },
  ]);
});
