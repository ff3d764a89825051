import { rectCorners } from '../../core/bounds/rects';
import type { Point, Rect } from '../../core/geometry/types';
import { bilinearCornerMap } from '../../engines/distortion/free-distort';

/** The corners: top left, top right, bottom right, bottom left. */
export type Quad = readonly [Point, Point, Point, Point];

export type PointMap = (x: number, y: number) => Point;

/** Maximum magnification by perspective. Points beyond it count as behind the viewer. */
const NEAREST = 50;

/** Returns the bilinear mapping from a rectangle to a quadrilateral. */
export function bilinearMap(rect: Rect, quad: Quad): PointMap {
  const map = bilinearCornerMap(quad, { x: 0, y: 0, w: 1, h: 1 });
  const sharesOf = inShares(rect);
  return (x, y) => {
    const to = sharesOf(x, y);
    map(to.x, to.y, to);
    return to;
  };
}

/**
 * Returns the perspective mapping from a rectangle to a quadrilateral. `reach` is the bounding box of
 * everything to map. Returns null if a part of it would be on or behind the horizon.
 */
export function perspectiveMap(rect: Rect, quad: Quad, reach: Rect): PointMap | null {
  const [a, b, c, d, e, f, g, h] = squareToQuadMatrix(quad);
  const sharesOf = inShares(rect);
  const depth = (u: number, v: number) => g * u + h * v + 1;
  const isInFront = ({ x, y }: Point) => {
    const at = sharesOf(x, y);
    return depth(at.x, at.y) > 1 / NEAREST;
  };
  if (!rectCorners(reach).every(isInFront)) return null;
  return (x, y) => {
    const { x: u, y: v } = sharesOf(x, y);
    const w = depth(u, v);
    return { x: (a * u + b * v + c) / w, y: (d * u + e * v + f) / w };
  };
}

/**
 * Returns the quadrilateral after a corner was dragged in perspective. The adjacent corner moves in the
 * opposite direction.
 */
export function perspectiveQuad(quad: Quad, corner: number, dx: number, dy: number): Quad {
  const moved = quad.map(point => ({ ...point })) as [Point, Point, Point, Point];
  if (Math.abs(dx) >= Math.abs(dy)) {
    moved[corner].x += dx;
    moved[[1, 0, 3, 2][corner]].x -= dx;
  } else {
    moved[corner].y += dy;
    moved[[3, 2, 1, 0][corner]].y -= dy;
  }
  return moved;
}

/**
 * Returns the projective mapping from the unit square to a quadrilateral (Heckbert, 1989), without the last 1
 * of its matrix.
 */
function squareToQuadMatrix([q0, q1, q2, q3]: Quad): number[] {
  const [dx1, dx2] = [q1.x - q2.x, q3.x - q2.x];
  const [dy1, dy2] = [q1.y - q2.y, q3.y - q2.y];
  const sx = q0.x - q1.x + q2.x - q3.x;
  const sy = q0.y - q1.y + q2.y - q3.y;
  const determinant = dx1 * dy2 - dx2 * dy1;
  const isParallelogram = Math.max(Math.abs(sx), Math.abs(sy)) <= 1e-12;
  const isFlat = isParallelogram || Math.abs(determinant) <= 1e-12;
  const g = isFlat ? 0 : (sx * dy2 - dx2 * sy) / determinant;
  const h = isFlat ? 0 : (dx1 * sy - sx * dy1) / determinant;
  return [
    q1.x - q0.x + g * q1.x,
    q3.x - q0.x + h * q3.x,
    q0.x,
    q1.y - q0.y + g * q1.y,
    q3.y - q0.y + h * q3.y,
    q0.y,
    g,
    h,
  ];
}

/** Returns a function that converts points to fractions of the rectangle's width and height. */
function inShares({ x, y, w, h }: Rect): PointMap {
  return (px, py) => ({ x: (px - x) / (w || 1e-9), y: (py - y) / (h || 1e-9) });
}
