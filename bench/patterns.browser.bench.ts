/*
 * Compares the drawing of pattern fills with that of plain fills and with what the canvas needs
 * for the same patterns by itself. `pass` builds a document full of ellipses and a canvas for it,
 * and offers the renderer's run and a bare loop over the same shapes. For each size and scale, all
 * passes are timed in turns and their medians reported. The pattern paints have to be installed
 * and the artwork ready before any of this.
 */
import { it } from 'vitest';
import { artworkReady } from '../src/base/artwork-modules';
import { createPath } from '../src/core/document/create-node';
import type { Node } from '../src/core/document/node';
import type { Paint, PatternPaint } from '../src/core/document/paint-types';
import { ellipseAnchors } from '../src/core/geometry/shapes';
import type { Matrix } from '../src/core/geometry/types';
import { drawLayers } from '../src/core/render/draw-node';
import { nodePath } from '../src/core/render/node-path';
import { patternPaint } from '../src/engines/paint/pattern-definitions';
import { installPatternPaints } from '../src/paint/patterns/install';
import { builtinPatternLibraries } from '../src/paint/patterns/pattern-libraries';
import { patternCanvasPaint } from '../src/paint/patterns/pattern-paint';
import { drawing } from '../test/fixtures/drawing';
import { type Ratio, report } from './measure';

const [WIDTH, HEIGHT] = [1600, 1000];
const patterns = builtinPatternLibraries().flatMap(({ swatches }) =>
  swatches.flatMap(({ needs }) => needs!.patterns!),
);

/** Creates ellipses on a grid, with a paint for each. */
function pass(size: number, paintOf: (i: number) => Paint, scale: number) {
  // Counts how many shapes fit at this scale, so that the canvas is nearly full each time: a size
  // of 20 gives 80 × 50 = 4,000 shapes at scale 1, but only 9 × 5 = 45 at 8.5.
  const columns = Math.floor(WIDTH / scale / size);
  const rows = Math.floor(HEIGHT / scale / size);
  const nodes: Node[] = Array.from({ length: columns * rows }, (_, i) => {
    const [x, y] = [(i % columns) * size, Math.floor(i / columns) * size];
    return createPath(ellipseAnchors(x, y, size, size), true, { fill: paintOf(i), stroke: null });
  });
  const doc = drawing(...nodes);
  // Set directly, without a transaction. The paints name their patterns by id, so the root has to
  // hold the patterns before anything is drawn.
  doc.nodes.set('root', { ...doc.root, patterns });
  const context = Object.assign(document.createElement('canvas'), {
    width: WIDTH,
    height: HEIGHT,
  }).getContext('2d', { alpha: false })!;
  const run = () => {
    // Replaces the transform instead of multiplying it, so repeated runs don't add up.
    context.setTransform(scale, 0, 0, scale, 0, 0);
    drawLayers(context, doc, { scale });
  };
  /** The baseline: the browser alone draws the same pictures in the same shapes. */
  const bareLoop = () => {
    // The loop below sets no transform and relies on this one. The renderer's run shares the
    // canvas but uses the same scale.
    context.setTransform(scale, 0, 0, scale, 0, 0);
    // Paths and styles are prepared once, outside the timed part, so that the loop costs nothing
    // but the fills.
    const prepared = nodes.map(node => ({
      path: nodePath(doc, node)!,
      style: patternCanvasPaint(context, doc, node, node.fill as PatternPaint)!,
    }));
    return {
      context,
      run() {
        for (const { path, style } of prepared) {
          context.fillStyle = style;
          context.fill(path);
        }
      },
    };
  };
  return { context, run, bareLoop, count: nodes.length };
}

type Pass = Pick<ReturnType<typeof pass>, 'context' | 'run'>;

/** Reading a pixel is necessary, since the browser only records drawing commands until then. */
function time({ context, run }: Pass): number {
  // This first read finishes drawing left from before, which would otherwise count for this pass.
  context.getImageData(0, 0, 1, 1);
  const start = performance.now();
  run();
  context.getImageData(0, 0, 1, 1);
  return performance.now() - start;
}

it('pattern fills against plain fills', async () => {
  installPatternPaints({ own() {}, editor: null });
  await artworkReady();
  const plain = (): Paint => ({ type: 'solid', color: '#2f5d8a' });
  const straight = (i: number) => patternPaint(patterns[i % patterns.length].id);
  // The shift by i and i / 2 gives each shape a matrix of its own, so no two shapes have the same
  // paint.
  const turned = (i: number) =>
    patternPaint(patterns[i % patterns.length].id, [0.9, 0.3, -0.3, 0.9, i, i / 2] as Matrix);
  for (const [size, scale] of [
    [20, 1],
    [100, 1],
    [100, 0.33],
    [20, 8.5],
  ]) {
    const [filled, ...patterned] = [plain, straight, turned].map(paint => pass(size, paint, scale));
    // The order is plain, upright, turned, then the bare loops of the last two. The medians below
    // are unpacked in this order. Plain fills get no bare loop, since it expects pattern paints.
    const passes: Pass[] = [filled, ...patterned, ...patterned.map(each => each.bareLoop())];
    const costs = passes.map((): number[] => []);
    // The three rounds below zero aren't counted. Taking turns within a round spreads a slow
    // moment of the machine over all passes.
    for (let i = -3; i < 15; i++)
      passes.forEach((each, k) => {
        const cost = time(each);
        if (i >= 0) costs[k].push(cost);
      });
    // Index 7 is the median of the 15 counted times.
    const [plainly, upright, slanted, ...bare] = costs.map(all => all.sort((a, b) => a - b)[7]);
    const rows = [upright, slanted].flatMap((ms, k): Ratio[] => {
      const name = ['upright', 'turned'][k];
      return [
        { name: `${name}, against a bare loop with the same patterns`, ms, baseline: bare[k], bound: 2 },
        { name: `${name}, against plain fills`, ms, baseline: plainly },
      ];
    });
    report(`${filled.count} shapes of ${size} pt at ${100 * scale} %`, rows);
  }
});
