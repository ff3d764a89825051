import { inflateRect } from '../../core/bounds/rects';
import { createPath } from '../../core/document/create-node';
import type { OpacityMask } from '../../core/document/node';
import type { GradientPaint, SolidPaint } from '../../core/document/paint-types';
import { makeAnchor, transformAnchors } from '../../core/geometry/curves';
import { identityMatrix, rotateMatrix } from '../../core/geometry/matrix';
import { ellipseAnchors, roundedRectAnchors } from '../../core/geometry/shapes';
import type { Anchor, Rect } from '../../core/geometry/types';
import { rgbToHex } from '../../engines/paint/color';
import {
  absoluteGradient,
  type GradientGeometry,
  gradientGeometry,
  radialFocalOffset,
} from '../../engines/paint/gradient';
import { gradientPaintAt } from '../../engines/paint/mix-inks';

/** One step of a gradient: an area of one color. */
export interface GradientBand {
  outline: Anchor[];
  paint: SolidPaint;
}

/**
 * Converts a gradient to bands of solid color for an object with the given bounds, bottom first. The bands
 * extend slightly beyond the bounds and overlap, so that no gaps show. They are opaque; `gradientOpacityMask`
 * adds the gradient's transparency.
 */
export function gradientBands(paint: GradientPaint, bounds: Rect, steps: number): GradientBand[] {
  const placed = absoluteGradient(paint, bounds);
  const count = Math.max(1, Math.round(steps));
  const colors = Array.from({ length: count }, (_, k) => paintAt(paint, count === 1 ? 0.5 : k / (count - 1)));
  const area = inflateRect(bounds, 1);
  return paint.type === 'linear'
    ? stripes(gradientGeometry(placed, bounds), area, colors)
    : rings(placed, area, colors);
}

/** Returns an opacity mask with the transparency of a gradient, for an object with the given bounds. */
export function gradientOpacityMask(paint: GradientPaint, bounds: Rect): OpacityMask | undefined {
  if (paint.stops.every(({ opacity = 1 }) => opacity >= 1)) return undefined;
  const stops = paint.stops.map(({ offset, midpoint, opacity = 1 }) => {
    const gray = Math.round(opacity * 255);
    return { offset, midpoint, color: rgbToHex({ r: gray, g: gray, b: gray }) };
  });
  const { x, y, w, h } = inflateRect(bounds, 1);
  const fill = { ...absoluteGradient(paint, bounds), stops };
  const art = createPath(roundedRectAnchors(x, y, w, h), true, { fill, stroke: null, strokeWidth: 0 });
  return { art: { root: art.id, nodes: [art] }, transform: identityMatrix(), clip: true };
}

function paintAt({ stops }: GradientPaint, t: number): SolidPaint {
  const { opacity: _, ...paint } = gradientPaintAt(stops, t);
  return paint;
}

function stripes(
  { x1, y1, x2, y2 }: GradientGeometry,
  { x, y, w, h }: Rect,
  colors: readonly SolidPaint[],
): GradientBand[] {
  const length = Math.hypot(x2 - x1, y2 - y1) || 1;
  const [u, v] = x1 === x2 && y1 === y2 ? [1, 0] : [(x2 - x1) / length, (y2 - y1) / length];
  // The extent of the area along and across the gradient.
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
    return {
      outline: [corner(start, right), corner(far, right), corner(far, left), corner(start, left)],
      paint,
    };
  });
}

function rings(paint: GradientPaint, area: Rect, colors: readonly SolidPaint[]): GradientBand[] {
  const ground = roundedRectAnchors(area.x, area.y, area.w, area.h);
  const outlines = colors.map((_, k) => ring(paint, area, 1 - k / colors.length));
  return [ground, ...outlines].map((outline, k) => ({
    outline,
    paint: k ? colors[colors.length - k] : paintAt(paint, 1),
  }));
}

/** Returns the ellipse on which a radial gradient has the same color, at a fraction of its radius. */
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
