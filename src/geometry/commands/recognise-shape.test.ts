/*
 * Checks which outlines are recognised as live shapes and which must stay plain paths. Accepted
 * outlines are compared through `rounded`, which forgives tiny numeric differences, while near
 * misses must give null. The helpers turn outlines or shorten their handles to produce these
 * cases.
 */
import { expect, test } from 'vitest';
import { makeAnchor, reverseAnchors, transformAnchors } from '../../core/geometry/curves';
import { rotateMatrix } from '../../core/geometry/matrix';
import { ellipseAnchors, polygonAnchors, roundedRectAnchors } from '../../core/geometry/shapes';
import type { Anchor } from '../../core/geometry/types';
import { recogniseShape } from './recognise-shape';

const corners = (...places: [number, number][]) => places.map(([x, y]) => makeAnchor(x, y));
const rect = roundedRectAnchors(0, 0, 100, 50);
const circle = ellipseAnchors(0, 0, 100, 100);

// Each expected object lists just the fields that matter, as `toMatchObject` ignores the others.
// The turned shapes leave out their center, which the rotation moves.
test.each<[string, Anchor[], object]>([
  ['an upright rectangle', rect, { kind: 'rect', cx: 50, cy: 25, w: 100, h: 50, angle: 0 }],
  [
    'a turned square',
    turned(roundedRectAnchors(0, 0, 50, 50), 30),
    { kind: 'rect', w: 50, h: 50, angle: 30 },
  ],
  ['one that runs the other way', reverseAnchors(rect), { kind: 'rect', w: 100, h: 50, angle: 0 }],
  ['an ellipse', ellipseAnchors(10, 0, 80, 20), { kind: 'ellipse', cx: 50, cy: 10, w: 80, h: 20 }],
  ['a triangle', polygonAnchors(5, 5, 10, 3), { kind: 'polygon', r: 10, sides: 3, angle: 0 }],
  ['a turned hexagon', turned(polygonAnchors(5, 5, 10, 6), 10), { kind: 'polygon', sides: 6, angle: 10 }],
])('%s', (_name, anchors, shape) => {
  // If nothing is recognised, `rounded` returns the expectation as it is and the match against
  // null fails.
  expect(recogniseShape(anchors, true)).toMatchObject(rounded(shape, recogniseShape(anchors, true)));
});

// Each case fails for its own reason. The star has the corners of a regular pentagon but visits
// them in another order, the turned ellipse is compared with an upright one, and the anchors on a
// line have bounds without height.
test.each<[string, Anchor[]]>([
  ['a parallelogram', corners([0, 0], [100, 0], [130, 50], [30, 50])],
  ['a five-pointed star drawn in one line', [0, 2, 4, 1, 3].map(i => polygonAnchors(0, 0, 10, 5)[i])],
  ['a circle with short handles', circle.map(a => scaleHandles(a, 0.9))],
  ['a turned ellipse', turned(ellipseAnchors(0, 0, 100, 50), 20)],
  ['a rectangle with rounded corners', rect.map(anchor => ({ ...anchor, corner: { r: 5 } }))],
  ['four anchors on a line', corners([0, 0], [9, 0], [9, 0], [0, 0])],
  ['two anchors', corners([0, 0], [9, 0])],
])('%s stays what it is', (_name, anchors) => {
  expect(recogniseShape(anchors, true)).toBeNull();
});

test('only a straight open path is a line', () => {
  const [a, b] = corners([1, 2], [3, 4]);
  expect(recogniseShape([a, b], false)).toEqual({ kind: 'line', x1: 1, y1: 2, x2: 3, y2: 4 });
  // An out handle at x 5 on the anchor at x 1 is enough to reject the line.
  expect(recogniseShape([{ ...a, ox: 5 }, b], false)).toBeNull();
  expect(recogniseShape(rect, false)).toBeNull();
});

function turned(anchors: Anchor[], degrees: number): Anchor[] {
  return transformAnchors(anchors, rotateMatrix(degrees));
}

function scaleHandles({ x, y, ix, iy, ox, oy }: Anchor, factor: number): Anchor {
  // Scales the offset from the anchor, so a handle that lies on its anchor stays there.
  const scaled = (handle: number, point: number) => point + (handle - point) * factor;
  return makeAnchor(x, y, scaled(ix, x), scaled(iy, y), scaled(ox, x), scaled(oy, y));
}

/** What is expected, with the numbers that were found where they differ only by rounding. */
function rounded(expected: object, found: object | null): object {
  const entries = Object.entries(expected).map(([key, value]) => {
    const real = (found as Record<string, unknown> | null)?.[key];
    // A found number within 1e-6 replaces the expected one and so matches exactly; a larger
    // difference keeps the expected value and fails the test.
    return [key, typeof real === 'number' && Math.abs(real - value) < 1e-6 ? real : value];
  });
  return Object.fromEntries(entries);
}
