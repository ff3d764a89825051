import { it } from 'vitest';
import { artworkReady } from '../src/base/artwork-modules';
import { createPath } from '../src/core/document/create-node';
import type { Node } from '../src/core/document/node';
import type { Paint } from '../src/core/document/paint-types';
import { ellipseAnchors } from '../src/core/geometry/shapes';
import type { Matrix } from '../src/core/geometry/types';
import { drawLayers } from '../src/core/render/draw-node';
import { patternPaint } from '../src/engines/paint/pattern-definitions';
import { installPatternPaints } from '../src/paint/patterns/install';
import { builtinPatternLibraries } from '../src/paint/patterns/pattern-libraries';
import { drawing } from '../test/fixtures/drawing';
import { report } from './measure';

const [WIDTH, HEIGHT] = [1600, 1000];
const patterns = builtinPatternLibraries().flatMap(({ swatches }) =>
  swatches.flatMap(({ needs }) => needs!.patterns!),
);

/** Ellipses on a grid, each with the paint of its turn. */
function pass(size: number, paintOf: (i: number) => Paint, scale: number) {
  const columns = Math.floor(WIDTH / scale / size);
  const rows = Math.floor(HEIGHT / scale / size);
  const nodes: Node[] = Array.from({ length: columns * rows }, (_, i) => {
    const [x, y] = [(i % columns) * size, Math.floor(i / columns) * size];
    return createPath(ellipseAnchors(x, y, size, size), true, { fill: paintOf(i), stroke: null });
  });
  const doc = drawing(...nodes);
  doc.nodes.set('root', { ...doc.root, patterns });
  const context = Object.assign(document.createElement('canvas'), {
    width: WIDTH,
    height: HEIGHT,
  }).getContext('2d', { alpha: false })!;
  const run = () => {
    context.setTransform(scale, 0, 0, scale, 0, 0);
    drawLayers(context, doc, { scale });
  };
  return { context, run, count: nodes.length };
}

/** Until one pixel can be read: the browser only records drawing until then. */
function time({ context, run }: ReturnType<typeof pass>): { script: number; pixel: number } {
  context.getImageData(0, 0, 1, 1);
  const start = performance.now();
  run();
  const script = performance.now() - start;
  context.getImageData(0, 0, 1, 1);
  return { script, pixel: performance.now() - start };
}

it('pattern fills against plain fills', async () => {
  installPatternPaints({ own() {}, editor: null });
  await artworkReady();
  const plain = (): Paint => ({ type: 'solid', color: '#2f5d8a' });
  const straight = (i: number) => patternPaint(patterns[i % patterns.length].id);
  const turned = (i: number) =>
    patternPaint(patterns[i % patterns.length].id, [0.9, 0.3, -0.3, 0.9, i, i / 2] as Matrix);
  for (const [size, scale] of [
    [20, 1],
    [100, 1],
    [100, 0.33],
    [20, 8.5],
  ]) {
    const passes = [plain, straight, turned].map(paint => pass(size, paint, scale));
    const costs = passes.map((): ReturnType<typeof time>[] => []);
    for (let i = -3; i < 15; i++)
      passes.forEach((each, k) => {
        const cost = time(each);
        if (i >= 0) costs[k].push(cost);
      });
    const median = (k: number, key: 'script' | 'pixel') =>
      costs[k].map(cost => cost[key]).sort((a, b) => a - b)[7];
    report(
      `${passes[0].count} shapes of ${size} pt at ${100 * scale} %`,
      ['upright', 'turned'].flatMap((name, k) =>
        (['script', 'pixel'] as const).map(key => ({
          name: `${name}, ${key}`,
          ms: median(k + 1, key),
          baseline: median(0, key),
          bound: 2,
        })),
      ),
    );
  }
});
