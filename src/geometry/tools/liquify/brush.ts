import { segmentAt, segmentCount } from '../../../core/geometry/curves';
import { cosDegrees, sinDegrees } from '../../../core/geometry/matrix';
import type { Anchor, Point, Rect } from '../../../core/geometry/types';
import { meetsBox } from '../../../engines/geometry/subdivide';

/** The elliptical brush of the Liquify tools at one position. */
export interface LiquifyBrush {
  cx: number;
  cy: number;
  /** The diameters. */
  w: number;
  h: number;
  /** In degrees counterclockwise. */
  angle: number;
  /** The cosine and sine of the angle, computed once for thousands of points. */
  cos: number;
  sin: number;
  /**
   * The bounding box. Only segments that touch it are subdivided: with a larger area, a flat brush would add
   * thousands of anchors.
   */
  box: Rect;
}

export function brushAt(
  { w, h, angle }: Pick<LiquifyBrush, 'w' | 'h' | 'angle'>,
  { x, y }: Point,
): LiquifyBrush {
  const [cos, sin] = [cosDegrees(angle), sinDegrees(angle)];
  const [rx, ry] = [Math.hypot(w * cos, h * sin) / 2, Math.hypot(w * sin, h * cos) / 2];
  const box = { x: x - rx, y: y - ry, w: 2 * rx, h: 2 * ry };
  return { cx: x, cy: y, w, h, angle, cos, sin, box };
}

/** Returns the relative distance of a point from the center: 0 at the center, 1 at the edge. */
export function brushDistance({ cx, cy, w, h, cos, sin }: LiquifyBrush, x: number, y: number): number {
  const u = ((x - cx) * cos - (y - cy) * sin) / Math.max(1e-6, w / 2);
  const v = ((x - cx) * sin + (y - cy) * cos) / Math.max(1e-6, h / 2);
  return Math.sqrt(u * u + v * v);
}

/** Returns the brush's influence on a point: 1 at the center, 0 from the edge on. */
export function liquifyFalloff(brush: LiquifyBrush, x: number, y: number): number {
  const r = brushDistance(brush, x, y);
  return r >= 1 ? 0 : (1 - r * r) ** 2;
}

/** Returns the width of the brush through its center, along a unit vector. */
export function brushWidthAlong(brush: LiquifyBrush, dx: number, dy: number): number {
  return 2 / brushDistance(brush, brush.cx + dx, brush.cy + dy);
}

export function pathTouchesBrush(anchors: readonly Anchor[], closed: boolean, brush: LiquifyBrush): boolean {
  if (anchors.length === 1) return liquifyFalloff(brush, anchors[0].x, anchors[0].y) > 0;
  for (let i = segmentCount(anchors, closed) - 1; i >= 0; i--)
    if (meetsBox(segmentAt(anchors, i), brush.box)) return true;
  return false;
}

/** Returns the length in points to which the brush subdivides segments. `detail` goes from 1 to 10. */
export function detailPieceLength({ w, h }: Pick<LiquifyBrush, 'w' | 'h'>, detail: number): number {
  const parts = 1.5 + 1.5 * Math.min(10, Math.max(1, detail));
  return Math.max(0.5, Math.min(w, h) / 2 / parts);
}
