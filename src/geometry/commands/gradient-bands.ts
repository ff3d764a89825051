import { inflateRect } from '../../core/bounds/rects';
import type { GradientPaint, SolidPaint } from '../../core/document/paint-types';
import { makeAnchor, reverseAnchors, transformAnchors } from '../../core/geometry/curves';
import { rotateMatrix } from '../../core/geometry/matrix';
import { ellipseAnchors, roundedRectAnchors } from '../../core/geometry/shapes';
import type { Anchor, Rect } from '../../core/geometry/types';
import {
  absoluteGradient,
  type GradientGeometry,
  gradientGeometry,
  radialFocalOffset,
} from '../../paint/model/gradient';
import { gradientPaintAt } from '../../paint/model/mix-inks';

/** One step of a gradient: an area in one colour, with a hole where a second outline lies in the first. */
export interface GradientBand {
  outlines: Anchor[][];
  paint: SolidPaint;
}

/**
 * A gradient over an object with these bounds as bands in solid colours, bottom first. They reach a little beyond the
 * bounds. Each lies on the one before, so that nothing shines through between them; only where the gradient itself lets
 * something through they meet edge to edge.
 */
export function gradientBands(paint: GradientPaint, bounds: Rect, steps: number): GradientBand[] {
  const placed = absoluteGradient(paint, bounds);
  const count = Math.max(1, Math.round(steps));
  const isOpaque = paint.stops.every(({ opacity = 1 }) => opacity >= 1);
  const colors = Array.from({ length: count }, (_, k) => paintAt(paint, count === 1 ? 0.5 : k / (count - 1)));
  const area = inflateRect(bounds, 1);
  return paint.type === 'linear'
    ? stripes(gradientGeometry(placed, bounds), area, colors, isOpaque)
    : rings(placed, area, colors, isOpaque);
}

const paintAt = ({ stops }: GradientPaint, t: number): SolidPaint => gradientPaintAt(stops, t);

function stripes(
  { x1, y1, x2, y2 }: GradientGeometry,
  { x, y, w, h }: Rect,
  colors: readonly SolidPaint[],
  isOpaque: boolean,
): GradientBand[] {
  const length = Math.hypot(x2 - x1, y2 - y1) || 1;
  const [u, v] = x1 === x2 && y1 === y2 ? [1, 0] : [(x2 - x1) / length, (y2 - y1) / length];
  // The area as it lies along the gradient, and across it.
  const corners = [x, x + w].flatMap(cx => [y, y + h].map(cy => [cx - x1, cy - y1]));
  const along = corners.map(([dx, dy]) => dx * u + dy * v);
  const across = corners.map(([dx, dy]) => dy * u - dx * v);
  const [near, far, left, right] = [
    Math.min(...along),
    Math.max(...along),
    Math.min(...across),
    Math.max(...across),
  ];
  const corner = (a: number, b: number) => makeAnchor(x1 + u * a - v * b, y1 + v * a + u * b);
  return colors.flatMap((paint, k) => {
    const start = Math.max(near, k ? (length * k) / colors.length : near);
    const end = Math.min(far, k < colors.length - 1 ? (length * (k + 1)) / colors.length : far);
    if (end <= start) return [];
    const to = isOpaque ? far : end;
    return {
      outlines: [[corner(start, right), corner(to, right), corner(to, left), corner(start, left)]],
      paint,
    };
  });
}

function rings(
  paint: GradientPaint,
  area: Rect,
  colors: readonly SolidPaint[],
  isOpaque: boolean,
): GradientBand[] {
  const ground = roundedRectAnchors(area.x, area.y, area.w, area.h);
  const outlines = colors.map((_, k) => ring(paint, area, 1 - k / colors.length));
  return [ground, ...outlines].map((outer, k) => ({
    outlines: isOpaque || !outlines[k] ? [outer] : [outer, reverseAnchors(outlines[k])],
    paint: k ? colors[colors.length - k] : paintAt(paint, 1),
  }));
}

/** The line on which a radial gradient has one colour, at a fraction of the way to its rim. */
function ring(paint: GradientPaint, area: Rect, t: number): Anchor[] {
  const geometry = gradientGeometry(paint, area);
  const { x1, y1, x2, y2 } = geometry;
  const r = geometry.r || Math.max(area.w, area.h) / 2;
  const aspect = (paint.type === 'radial' && paint.aspect) || 1;
  const focal = radialFocalOffset(paint, geometry, aspect);
  const size = focal.r + (r - focal.r) * t;
  const [cx, cy] = [x1 + focal.x * (1 - t), y1 + focal.y * (1 - t)];
  const anchors = ellipseAnchors(cx - size, cy - size * aspect, 2 * size, 2 * size * aspect);
  const turn = (Math.atan2(y2 - y1, x2 - x1) * 180) / Math.PI;
  return turn ? transformAnchors(anchors, rotateMatrix(turn, cx, cy)) : anchors;
}
