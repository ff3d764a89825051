/*
 * Times geometry commands on large paths outside the browser, with the engine loaded from disk.
 * The first three cases work on bare anchors, the others on one document that holds a tile and a
 * badge. Splitting is cancelled after each run, so the document doesn't grow. The 50,000 leftovers
 * are added last, since they would weigh on the cases before.
 */
import { test } from 'vitest';
import { createPath } from '../src/core/document/create-node';
import { Document } from '../src/core/document/document';
import { makeAnchor } from '../src/core/geometry/curves';
import { ellipseAnchors, roundedRectAnchors } from '../src/core/geometry/shapes';
import type { Anchor } from '../src/core/geometry/types';
import { GeomOp } from '../src/engines/geometry/geometry-codec';
import { runGeometrySync } from '../src/engines/geometry/run-geometry';
import { cleanUpTargets } from '../src/geometry/commands/clean-up';
import { gradientBandsGroup } from '../src/geometry/commands/expand-gradients';
import { operandOf } from '../src/geometry/commands/operands';
import { simplifySubpaths } from '../src/geometry/commands/simplify-subpaths';
import { splitOperands } from '../src/geometry/commands/split-grid';
import { loadEngineFromDisk } from '../test/fixtures/geometry-engine';
import { bestTime, onThisMachine, type Ratio, report } from './measure';

const FRAME = 16;

/** Creates a ring with 25 waves. */
function ring(count: number): Anchor[] {
  return Array.from({ length: count }, (_, i) => {
    const angle = (2 * Math.PI * i) / count;
    // The radius stays between 484 and 516. A ring of 500 anchors has 20 for each wave, one of
    // 10,000 has 400.
    const radius = 500 + 16 * Math.sin(25 * angle);
    return makeAnchor(radius * Math.cos(angle), radius * Math.sin(angle));
  });
}

test('commands on paths', async () => {
  // Has to come first, because the synchronous calls below can't wait for the engine to load.
  loadEngineFromDisk();
  const rows: Ratio[] = [];
  const measure = async (name: string, baseline: number, run: () => unknown, repeats = 25) =>
    rows.push({ name, ms: await bestTime(run, repeats), baseline: onThisMachine(baseline), bound: 1 });

  const outline = { subpaths: [{ anchors: ring(500), closed: true }], filled: true };
  await measure('Offset 500 anchors, against a frame', FRAME, () =>
    runGeometrySync(GeomOp.OFFSET, [outline], [5, 0, 4]),
  );
  await measure('Outline the stroke of 500 anchors, against a frame', FRAME, () =>
    runGeometrySync(GeomOp.STROKE, [outline], [5, 0, 0, 10, 0, 0]),
  );
  const traced = [{ anchors: ring(10_000), closed: true }];
  await measure('Simplify 10,000 anchors, against 500 ms', 500, () =>
    simplifySubpaths(traced, 0.5, { angle: 30, straight: false }),
  );

  const doc = Document.create();
  const layer = doc.layers[0].id;
  const tile = createPath(roundedRectAnchors(0, 0, 1000, 1000), true);
  const fill = {
    type: 'linear' as const,
    angle: 0,
    stops: [
      { offset: 0, color: '#ff0000' },
      { offset: 1, color: '#0000ff' },
    ],
  };
  const badge = createPath(ellipseAnchors(0, 0, 100, 100), true, { fill });
  doc.transact('Draw', () => [tile, badge].map(node => doc.insert(node, layer)));
  // Used for both rows and columns, which makes 500 × 500 = 250,000 cells. The 499 gutters of 0.5
  // take about a quarter of the tile's width of 1,000.
  const axis = { count: 500, gutter: 0.5, size: null };
  const split = () => {
    // The transaction is opened here so that it can be cancelled. Otherwise the next run would
    // meet the cells of the last one beside the tile.
    const tx = doc.begin('Split');
    splitOperands(doc, [operandOf(doc, tile)], { rows: axis, cols: axis, guides: true });
    tx.cancel();
  };
  // Two repeats and the uncounted first call make three runs, as each may take seconds.
  await measure('Split into 250,000 cells with guides, against 4 s', 4000, split, 2);
  await measure('Expand a gradient to 1,000 bands, against a frame', FRAME, () =>
    gradientBandsGroup(doc, badge, 1000),
  );
  doc.transact('Fill', () => {
    // A path with a single anchor has no length and no area, which makes it a leftover.
    const scraps = Array.from({ length: 50_000 }, () => createPath([makeAnchor(0, 0)], false));
    doc.insertAll(
      scraps.map(node => ({ node, descendants: [] })),
      layer,
    );
  });
  await measure('Find 50,000 leftovers, against 250 ms', 250, () => cleanUpTargets(doc));
  report('Commands on paths', rows);
});
