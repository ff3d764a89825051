/*
 * Checks the polygons that strokeGradientBands makes for open and closed lines: their colors and
 * edges along a line, the mitered corners of a square, and how far a cap reaches.
 */
import { expect, it } from 'vitest';
import type { GradientPaint } from '../../core/document/paint-types';
import { makeAnchor } from '../../core/geometry/curves';
import { strokeGradientBands } from './stroke-bands';

const gradient = (strokeApply: 'along' | 'across', opacity = 1): GradientPaint => ({
  type: 'linear',
  angle: 0,
  strokeApply,
  stops: [
    { offset: 0, color: '#000000', opacity },
    { offset: 1, color: '#ffffff', opacity },
  ],
});
const line = [{ anchors: [makeAnchor(0, 0), makeAnchor(3, 0)], closed: false }];

it('a clear gradient along a line has bands side by side from edge to edge', () => {
  // Translucent stops turn off the overlap, so the bands only touch. A length of 3 gives ceil(3 /
  // 1.5) = 2 bands, colored at their middles, 0.25 and 0.75 of the gradient.
  const bands = strokeGradientBands(line, gradient('along', 0.5), { strokeWidth: 4 });
  expect(bands.map(({ color, points }) => [color, points.map(({ x, y }) => [x, y])])).toEqual([
    [
      '#404040',
      [
        [0, -2],
        [1.5, -2],
        [1.5, 2],
        [0, 2],
      ],
    ],
    [
      '#bfbfbf',
      [
        [1.5, -2],
        [3, -2],
        [3, 2],
        [1.5, 2],
      ],
    ],
  ]);
});

it('a square has its corners also at the edges of the stroke, and a round cap adds half a disc', () => {
  const corners = [makeAnchor(0, 0), makeAnchor(20, 0), makeAnchor(20, 20), makeAnchor(0, 20)];
  const square = [{ anchors: corners, closed: true }];
  const [outer] = strokeGradientBands(square, gradient('across', 0.5), { strokeWidth: 1, miterLimit: 10 });
  // The normals point into this square, so the first band starts outside, at offset -0.5. The
  // corner normal at (20, 0) is (-1, 1), which gives (20.5, -0.5).
  expect(outer.points).toContainEqual({ x: 20.5, y: -0.5 });
  const round = strokeGradientBands(line, gradient('along'), { strokeWidth: 4, strokeCap: 'round' });
  // The cap adds half the width of 4 to the end at x = 3, so 3 + 2 = 5.
  expect(Math.max(...round.flatMap(({ points }) => points.map(({ x }) => x)))).toBeCloseTo(5);
});
