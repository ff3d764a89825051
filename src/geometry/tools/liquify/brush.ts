import { segmentAt, segmentCount } from '../../../core/geometry/curves';
import { cosDegrees, sinDegrees } from '../../../core/geometry/matrix';
import type { Anchor, Point, Rect } from '../../../core/geometry/types';
import { meetsBox } from '../../../engines/geometry/subdivide';

/** The elliptical brush of the Liquify tools at one place of the document. */
export interface LiquifyBrush {
  cx: number;
  cy: number;
  /** The two diameters. */
  w: number;
  h: number;
  /** In degrees counter-clockwise on screen. */
  angle: number;
  /** What the angle comes to, worked out once for the thousands of points that are measured. */
  cos: number;
  sin: number;
  /** Its bounds. A flat brush cuts only what it really comes near: all around it there would be thousands of anchors. */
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

/** How far a point lies from the centre: 0 there, 1 on the rim. */
export function brushDistance({ cx, cy, w, h, cos, sin }: LiquifyBrush, x: number, y: number): number {
  const u = ((x - cx) * cos - (y - cy) * sin) / Math.max(1e-6, w / 2);
  const v = ((x - cx) * sin + (y - cy) * cos) / Math.max(1e-6, h / 2);
  return Math.sqrt(u * u + v * v);
}

/** How much of the brush a point feels: all in the centre, nothing from the rim on. */
export function liquifyFalloff(brush: LiquifyBrush, x: number, y: number): number {
  const r = brushDistance(brush, x, y);
  return r >= 1 ? 0 : (1 - r * r) ** 2;
}

/** How far the brush reaches across its centre in a direction, which is a unit vector. */
export function brushWidthAlong(brush: LiquifyBrush, dx: number, dy: number): number {
  return 2 / brushDistance(brush, brush.cx + dx, brush.cy + dy);
}

export function pathTouchesBrush(anchors: readonly Anchor[], closed: boolean, brush: LiquifyBrush): boolean {
  if (anchors.length === 1) return liquifyFalloff(brush, anchors[0].x, anchors[0].y) > 0;
  for (let i = segmentCount(anchors, closed) - 1; i >= 0; i--)
    if (meetsBox(segmentAt(anchors, i), brush.box)) return true;
  return false;
}

/** How long the pieces are into which the brush cuts what it passes, in points; `detail` goes from 1 to 10. */
export function detailPieceLength({ w, h }: Pick<LiquifyBrush, 'w' | 'h'>, detail: number): number {
  const parts = 1.5 + 1.5 * Math.min(10, Math.max(1, detail));
  return Math.max(0.5, Math.min(w, h) / 2 / parts);
}
