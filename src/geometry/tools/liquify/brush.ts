import { segmentAt, segmentCount } from '../../../core/geometry/curves';
import { cosDegrees, sinDegrees } from '../../../core/geometry/matrix';
import type { Anchor, Point, Rect } from '../../../core/geometry/types';
import { type BrushSize, meetsBrush } from '../../engine/subdivide';

/** The elliptical brush of the Liquify tools at one place of the document. */
export interface LiquifyBrush extends BrushSize {
  /** In degrees counter-clockwise on screen. */
  angle: number;
  /** What the angle comes to, worked out once for the thousands of points that are measured. */
  cos: number;
  sin: number;
}

export function brushAt(
  { w, h, angle }: Pick<LiquifyBrush, 'w' | 'h' | 'angle'>,
  { x, y }: Point,
): LiquifyBrush {
  return { cx: x, cy: y, w, h, angle, cos: cosDegrees(angle), sin: sinDegrees(angle) };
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

/** The upright square that holds the brush however it is turned. */
export function brushSquare({ cx, cy, w, h }: BrushSize): Rect {
  const side = Math.max(w, h);
  return { x: cx - side / 2, y: cy - side / 2, w: side, h: side };
}

export function pathTouchesBrush(anchors: readonly Anchor[], closed: boolean, brush: LiquifyBrush): boolean {
  if (anchors.length === 1) return liquifyFalloff(brush, anchors[0].x, anchors[0].y) > 0;
  for (let i = segmentCount(anchors, closed) - 1; i >= 0; i--)
    if (meetsBrush(segmentAt(anchors, i), brush)) return true;
  return false;
}

/** How long the pieces are into which the brush cuts what it passes, in points; `detail` goes from 1 to 10. */
export function detailPieceLength({ w, h }: Pick<BrushSize, 'w' | 'h'>, detail: number): number {
  const parts = 1.5 + 1.5 * Math.min(10, Math.max(1, detail));
  return Math.max(0.5, Math.min(w, h) / 2 / parts);
}
