import { makeAnchor, reverseAnchors } from '../../core/geometry/curves';
import { ellipseAnchors } from '../../core/geometry/shapes';
import type { Anchor } from '../../core/geometry/types';

/**
 * An arrowhead in multiples of the stroke width. The x axis points out of the path at its end. The front is
 * at x = 0, except for the open arrow, whose tip extends slightly beyond.
 */
export interface ArrowheadShape {
  label: string;
  /** The x at which the stroked line meets the shape. */
  attach: number;
  contours: Anchor[][];
}

const s = Math.SQRT1_2;

/** Arrowhead shapes by id, in the order of the Stroke panel's list. */
export const ARROWHEAD_SHAPES: Readonly<Record<string, ArrowheadShape>> = Object.freeze({
  arrow: shape('Arrow', -3.2, polygon(0, 0, -5, -2.6, -3.6, 0, -5, 2.6)),
  triangle: shape('Triangle', -4, polygon(0, 0, -4.5, -2.3, -4.5, 2.3)),
  'triangle-wide': shape('Wide Triangle', -3.5, polygon(0, 0, -4, -3.5, -4, 3.5)),
  barbed: shape('Barbed Arrow', -4.2, polygon(0, 0, -6.5, -3.6, -4.6, 0, -6.5, 3.6)),
  open: shape(
    'Open Arrow',
    -0.9,
    polygon(s, 0, s - 3.6, -3.6, -3.6, -3.6 + s, -s, 0, -3.6, 3.6 - s, s - 3.6, 3.6),
  ),
  circle: shape('Circle', -2, circle(-2, 2)),
  'circle-open': shape('Open Circle', -3.6, circle(-2, 2), reverseAnchors(circle(-2, 1.25))),
  square: shape('Square', -2, polygon(0, -2, 0, 2, -4, 2, -4, -2)),
  diamond: shape('Diamond', -2.6, polygon(0, 0, -2.6, -2.2, -5.2, 0, -2.6, 2.2)),
  bar: shape('Bar', -0.5, polygon(0, -3, 0, 3, -1, 3, -1, -3)),
  'half-arrow': shape('Half Arrow', -3.6, polygon(0, 0, -5, -2.8, -3.6, 0)),
});

function shape(label: string, attach: number, ...contours: Anchor[][]): ArrowheadShape {
  return { label, attach, contours };
}

/** Creates anchors without handles from alternating x and y. */
function polygon(...numbers: number[]): Anchor[] {
  const anchors: Anchor[] = [];
  for (let i = 0; i < numbers.length; i += 2) anchors.push(makeAnchor(numbers[i], numbers[i + 1]));
  return anchors;
}

/** Creates a circle centered on the x axis, starting at its front. */
function circle(cx: number, r: number): Anchor[] {
  const [left, top, right, bottom] = ellipseAnchors(cx - r, -r, 2 * r, 2 * r);
  return [right, bottom, left, top];
}
