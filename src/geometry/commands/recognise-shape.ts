import { wholeTurn } from '../../base/numbers';
import { normalizeAngle } from '../../core/bounds/rects';
import { hasCornerRadii } from '../../core/geometry/corners';
import { hasInHandle, hasOutHandle, reverseAnchors, subpathBounds } from '../../core/geometry/curves';
import { directionOf, distanceBetween, meanPoint } from '../../core/geometry/points';
import { liveShapeOutline } from '../../core/geometry/shapes';
import type { Anchor, LiveShape, Rect } from '../../core/geometry/types';

/** The allowed deviation of anchors and handles from the ideal shape, relative to its size. */
const POINT_TOLERANCE = 0.001;
const HANDLE_TOLERANCE = 0.005;

/**
 * Returns the live shape that matches a path, or null: a line, a rectangle, an upright ellipse or a regular
 * polygon.
 */
export function recogniseShape(anchors: readonly Anchor[], closed: boolean): LiveShape | null {
  const hasHandles = anchors.some(anchor => hasInHandle(anchor) || hasOutHandle(anchor));
  if (!closed) {
    if (anchors.length !== 2 || hasHandles) return null;
    const [a, b] = anchors;
    return { kind: 'line', x1: a.x, y1: a.y, x2: b.x, y2: b.y };
  }
  const bounds = anchors.length > 2 && subpathBounds(anchors, true);
  if (!bounds) return null;
  const guesses = hasHandles ? [ellipseIn(anchors)] : [rectOf(anchors), polygonOf(anchors)];
  return guesses.find(guess => guess && isOutlineOf(guess, anchors, bounds)) ?? null;
}

function rectOf(anchors: readonly Anchor[]): LiveShape | null {
  // Rounded corners would have to become part of the shape.
  if (anchors.length !== 4 || hasCornerRadii(anchors)) return null;
  const [a, b, , d] = anchors;
  const [w, h] = [distanceBetween(a, b), distanceBetween(a, d)];
  const { x: cx, y: cy } = meanPoint(anchors);
  return {
    kind: 'rect',
    cx,
    cy,
    w,
    h,
    radii: [0, 0, 0, 0],
    angle: wholeTurn(normalizeAngle(directionOf(a, b))),
  };
}

function ellipseIn(anchors: readonly Anchor[]): LiveShape | null {
  if (anchors.length !== 4) return null;
  const extent = (values: number[]) => Math.max(...values) - Math.min(...values);
  const { x: cx, y: cy } = meanPoint(anchors);
  return {
    kind: 'ellipse',
    cx,
    cy,
    w: extent(anchors.map(({ x }) => x)),
    h: extent(anchors.map(({ y }) => y)),
    angle: 0,
  };
}

function polygonOf(anchors: readonly Anchor[]): LiveShape {
  const center = meanPoint(anchors);
  return {
    kind: 'polygon',
    cx: center.x,
    cy: center.y,
    r: distanceBetween(center, anchors[0]),
    sides: anchors.length,
    angle: wholeTurn(normalizeAngle(directionOf(center, anchors[0]) + 90)),
  };
}

/**
 * Returns whether the shape draws exactly this path, from any starting point and in either direction.
 * Otherwise, later edits of the shape would move other parts of the path.
 */
function isOutlineOf(shape: LiveShape, anchors: readonly Anchor[], { w, h }: Rect): boolean {
  if (Math.min(w, h) < 1e-6) return false;
  const outline = liveShapeOutline(shape)!;
  const near = POINT_TOLERANCE * (1 + Math.min(w, h));
  const isSame = (a: Anchor, b: Anchor) =>
    distanceBetween(a, b) <= near &&
    Math.abs(a.ix - a.x - b.ix + b.x) <= HANDLE_TOLERANCE * w + 1e-9 &&
    Math.abs(a.ox - a.x - b.ox + b.x) <= HANDLE_TOLERANCE * w + 1e-9 &&
    Math.abs(a.iy - a.y - b.iy + b.y) <= HANDLE_TOLERANCE * h + 1e-9 &&
    Math.abs(a.oy - a.y - b.oy + b.y) <= HANDLE_TOLERANCE * h + 1e-9;
  return [outline, reverseAnchors(outline)].some(list =>
    list.some((_, shift) => anchors.every((anchor, i) => isSame(anchor, list[(i + shift) % list.length]))),
  );
}
