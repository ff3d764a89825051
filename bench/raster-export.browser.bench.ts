/*
 * Compares the export of a picture of 4,000 × 4,000 pixels with the least that a browser needs for
 * it: filling the same paths on a canvas and encoding that. Both sides use the same 2000 ellipses
 * and take turns, and the best time of each goes into a single ratio.
 */
import { it } from 'vitest';
import { createPath } from '../src/core/document/create-node';
import { Document } from '../src/core/document/document';
import type { PathNode } from '../src/core/document/node';
import { Preferences } from '../src/core/document/preferences';
import { Editor } from '../src/core/editor/editor';
import { ellipseAnchors } from '../src/core/geometry/shapes';
import { nodePath } from '../src/core/render/node-path';
import { rasterExport } from '../src/raster/raster-export';
import { addNodes } from '../test/fixtures/canvas';
import { report } from './measure';

const SIDE = 4000;

const ellipses = Array.from({ length: 2000 }, (_, i) => {
  const [x, y, r] = [(i * 371.3) % SIDE, (i * 917.1) % SIDE, 20 + (i % 50) * 4];
  // Multiplying by a large odd number scatters the colors. The shift reduces the product to 32
  // bits and keeps the upper 24, which are six hex digits: 1 gives #9e3779. Small values need the
  // padding, as 0 does.
  const color = `#${((i * 2654435761) >>> 8).toString(16).padStart(6, '0').slice(-6)}`;
  return createPath(ellipseAnchors(x, y, r, 2 * r), true, { fill: { type: 'solid', color }, stroke: null });
});

/** The baseline: draws and encodes with the browser alone. */
async function bare(doc: Document, nodes: readonly PathNode[]): Promise<Blob | null> {
  const canvas = Object.assign(document.createElement('canvas'), { width: SIDE, height: SIDE });
  const context = canvas.getContext('2d')!;
  for (const node of nodes) {
    // The cast holds because all ellipses have a solid fill.
    context.fillStyle = (node.fill as { color: string }).color;
    context.fill(nodePath(doc, node)!);
  }
  // Without a type, `toBlob` encodes as PNG.
  return new Promise(resolve => canvas.toBlob(resolve));
}

it('exporting pictures', async () => {
  const doc = Document.create({ width: SIDE, height: SIDE });
  addNodes(doc, ...ellipses);
  const editor = new Editor(doc, new Preferences(null));
  // Starting at infinity lets the first run of each side replace the value.
  const times = { ours: Infinity, browser: Infinity };
  const timed = async (key: keyof typeof times, run: () => Promise<unknown>) => {
    const start = performance.now();
    await run();
    times[key] = Math.min(times[key], performance.now() - start);
  };
  for (let i = 0; i < 20; i++) {
    // Alternating the two spreads a slow phase of the machine over both instead of favoring one.
    await timed('browser', () => bare(doc, ellipses));
    await timed('ours', () => rasterExport(editor));
  }
  const name = 'PNG of 4,000 × 4,000 pixels, against drawing and encoding alone';
  report('Exporting pictures', [{ name, ms: times.ours, baseline: times.browser, bound: 1.3 }]);
});
