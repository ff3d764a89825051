import type { GradientPaint, SolidPaint } from '../../core/document/paint-types';
import { makeAnchor, reverseAnchors, transformAnchors } from '../../core/geometry/curves';
import { rotateMatrix } from '../../core/geometry/matrix';
import { ellipseAnchors, roundedRectAnchors } from '../../core/geometry/shapes';
import type { Anchor, Rect } from '../../core/geometry/types';
import {
  absoluteGradient,
  type GradientGeometry,
  gradientColorAt,
  gradientGeometry,
  radialFocalOffset,
} from '../../paint/model/gradient';

/** One step of a gradient: an area in one colour, with a hole where a second outline lies in the first. */
export interface GradientBand {
  outlines: Anchor[][];
  paint: SolidPaint;
}

/**
 * A gradient over an object with these bounds as bands in solid colours, bottom first. They reach beyond the bounds on all
 * sides. Each lies on the one before, so that nothing shines through between them; only where the gradient itself lets
 * something through they meet edge to edge.
 */
export function gradientBands(fitted: GradientPaint, bounds: Rect, steps: number): GradientBand[] {
  const count = Math.max(1, Math.round(steps));
  const paint = absoluteGradient(fitted, bounds);
  const geometry = gradientGeometry(paint, bounds);
  const { x1, y1, x2, y2 } = geometry;
  const reach = Math.hypot(bounds.w, bounds.h) + Math.hypot(x2 - x1, y2 - y1) + 1;
  const isOpaque = paint.stops.every(({ opacity = 1 }) => opacity >= 1);
  const paintAt = (t: number): SolidPaint => {
    const { color, opacity } = gradientColorAt(paint.stops, t);
    return { type: 'solid', color, ...(opacity < 1 && { opacity }) };
  };
  const paintOf = (band: number) => paintAt(count === 1 ? 0.5 : band / (count - 1));
  if (paint.type === 'linear') {
    return Array.from({ length: count }, (_, k) => {
      const to = isOpaque || k === count - 1 ? null : (k + 1) / count;
      return { outlines: [stripe(geometry, reach, k ? k / count : null, to)], paint: paintOf(k) };
    });
  }
  const radius = geometry.r || Math.max(bounds.w, bounds.h) / 2;
  const half = Math.max(reach, 2 * radius + 1);
  const ground = roundedRectAnchors(x1 - half, y1 - half, 2 * half, 2 * half);
  const rings = Array.from({ length: count }, (_, k) =>
    ring(paint, { ...geometry, r: radius }, (count - k) / count),
  );
  return [ground, ...rings].map((outer, k) => {
    const inner = isOpaque ? undefined : rings[k];
    return {
      outlines: inner ? [outer, reverseAnchors(inner)] : [outer],
      paint: k ? paintOf(count - k) : paintAt(1),
    };
  });
}

/** The part of a linear gradient between two fractions of its way; null means far beyond that end. */
function stripe(
  { x1, y1, x2, y2 }: GradientGeometry,
  reach: number,
  from: number | null,
  to: number | null,
): Anchor[] {
  const length = Math.hypot(x2 - x1, y2 - y1);
  const [u, v] = length ? [(x2 - x1) / length, (y2 - y1) / length] : [1, 0];
  const start = from === null ? -reach : from * (length || 1);
  const end = to === null ? (length || 1) + reach : to * (length || 1);
  const corner = (along: number, side: number) =>
    makeAnchor(x1 + u * along - v * side, y1 + v * along + u * side);
  return [corner(start, reach), corner(end, reach), corner(end, -reach), corner(start, -reach)];
}

/** The line on which a radial gradient has one colour, at a fraction of the way to its rim. */
function ring(paint: GradientPaint, geometry: GradientGeometry, t: number): Anchor[] {
  const { x1, y1, x2, y2, r } = geometry;
  const aspect = (paint.type === 'radial' && paint.aspect) || 1;
  const focal = radialFocalOffset(paint, geometry, aspect);
  const size = focal.r + (r - focal.r) * t;
  const [cx, cy] = [x1 + focal.x * (1 - t), y1 + focal.y * (1 - t)];
  const anchors = ellipseAnchors(cx - size, cy - size * aspect, 2 * size, 2 * size * aspect);
  const turn = (Math.atan2(y2 - y1, x2 - x1) * 180) / Math.PI;
  return turn ? transformAnchors(anchors, rotateMatrix(turn, cx, cy)) : anchors;
}
