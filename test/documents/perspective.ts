/*
 * Builds one page with artwork on the floor, left and right planes of a single two-point grid. The
 * helper makes a group for a plane and puts the nodes behind it in a nested list, the form that
 * `group` also returns. Paths, a pattern, a clipping group, a mesh, a picture and text each get a
 * place on some plane.
 */
import { createImage } from '../../src/core/document/create-node';
import { ellipseAnchors } from '../../src/core/geometry/shapes';
import { meshFromPath } from '../../src/engines/mesh/mesh-from-path';
import { makeMeshNode } from '../../src/engines/mesh/mesh-node';
import { patternPaint } from '../../src/engines/paint/pattern-definitions';
import { gridFromSettings, type PerspectivePlane } from '../../src/live/perspective/perspective-grid';
import { createPerspectiveGroup } from '../../src/live/perspective/perspective-group';
import type { NestedNodes } from '../fixtures/drawing';
import type { Gallery } from './gallery';
import { BLACK, BLUE, box, disc, GREEN, gradient, group, HEIGHT, RED, WIDTH, words, YELLOW } from './parts';

/** A corner in the middle of the page. */
const GRID = gridFromSettings(
  { type: 'two', cell: 10, distance: 120, horizonHeight: 50 },
  { x: 0, y: 0, w: WIDTH, h: HEIGHT },
);

/**
 * The parameter accepts plain objects and the result is cast, so the compiler won't notice
 * something here that is no node.
 */
const on = (plane: PerspectivePlane, ...nodes: (ReturnType<typeof box> | NestedNodes | object)[]) => {
  const attached = createPerspectiveGroup(GRID, plane, 0);
  // The spreads copy the group and its live record, then set the grid, so that each plane refers
  // to the same GRID.
  return [{ ...attached, live: { ...attached.live, grid: GRID } }, ...nodes] as NestedNodes;
};

/** What lies on the planes of a grid. */
export const documents: Gallery = {
  perspective: () => {
    // One row and one column make a single patch, whose four corners take the four colors below in
    // turn.
    const mesh = meshFromPath(ellipseAnchors(60, 20, 24, 24), { rows: 1, cols: 1 });
    const colors = ['#ffd43b', '#e03131', '#2f9e44', '#1c3d8f'];
    // The left box runs from x = -10 to 86 and the picture on the right from 96 to 168, which is
    // 96 + 120 × 0.6. Both keep to their side of the page's middle at 90.
    return [
      on(
        'floor',
        box(60, 40, 70, 60, { fill: patternPaint('patlib-checks', [0.5, 0, 0, 0.5, 0, 0]), stroke: BLACK }),
        disc(100, 70, 14, { fill: YELLOW, stroke: RED, strokeWidth: 3, dash: [6, 3] }),
      ),
      on(
        'left',
        box(-10, 10, 96, 72, { fill: gradient('linear'), stroke: BLACK, strokeWidth: 2 }),
        group({ clip: true }, box(10, 20, 40, 20, { fill: BLUE }), disc(30, 30, 10)),
        makeMeshNode(
          mesh.rows,
          mesh.cols,
          mesh.points.map((point, k) => ({ ...point, c: colors[k % 4] })),
        ),
      ),
      on(
        'right',
        createImage('photo', 120, 80, [0.6, 0, 0, 0.6, 96, 10], { opacity: 0.8 }),
        words('Corner', 98, 78, { fill: GREEN }, { fontSize: 18 }),
      ),
    ];
  },
};
