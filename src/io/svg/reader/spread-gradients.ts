import type { GradientPaint, GradientStop, RadialPaint } from '../../../core/document/paint-types';
import { applyMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Rect } from '../../../core/geometry/types';
import type { SvgSource } from './svg-source';

const MAX_PERIODS = 200;

/**
 * Extends a gradient that repeats or reflects, whose stops are repeated as often as the shape shows them. The
 * program's own gradients only extend their last color.
 */
export function spreadGradient(
  source: SvgSource,
  paint: GradientPaint,
  method: string | null,
  bbox: Rect | null,
  ctm: Matrix,
): GradientPaint {
  const isReflected = method === 'reflect';
  if (!bbox || !(isReflected || method === 'repeat')) return paint;
  const [from, to] = shownRange(paint, bbox, ctm);
  if (from >= 0 && to <= 1) return paint;
  const count = to - from;
  if (!(count <= MAX_PERIODS)) {
    source.art.warn('Repeating gradients were imported as padded gradients.');
    return paint;
  }
  const stops: GradientStop[] = [];
  for (let period = from; period < to; period++) {
    const isTurned = isReflected && period % 2 !== 0;
    for (const stop of isTurned ? paint.stops.toReversed() : paint.stops) {
      const at = period - from + (isTurned ? 1 - stop.offset : stop.offset);
      stops.push({ ...stop, offset: Math.round((at / count) * 1e5) / 1e5 });
    }
  }
  return {
    ...paint,
    stops,
    ...(paint.type === 'linear' ? longerLine(paint, from, to) : widerCircle(paint, to)),
  };
}

function longerLine(
  { x1 = 0, y1 = 0, x2 = 0, y2 = 0 }: GradientPaint,
  from: number,
  to: number,
): Partial<GradientPaint> {
  const [dx, dy] = [x2 - x1, y2 - y1];
  return { x1: x1 + from * dx, y1: y1 + from * dy, x2: x1 + to * dx, y2: y1 + to * dy };
}

/**
 * Returns a radial gradient enlarged by some periods. Its circles grow around the focal point, so its center
 * moves.
 */
function widerCircle(paint: RadialPaint, count: number): Partial<RadialPaint> {
  const { x1 = 0, y1 = 0, x2 = 0, y2 = 0, aspect = 1, focal, focalRadius = 0 } = paint;
  const [vx, vy] = [x2 - x1, y2 - y1];
  const growth = focalRadius + count * (1 - focalRadius);
  const [u, v] = (focal ?? [0, 0]).map(each => each * (1 - count));
  const [x, y] = [x1 + u * vx - v * aspect * vy, y1 + u * vy + v * aspect * vx];
  return {
    x1: x,
    y1: y,
    x2: x + growth * vx,
    y2: y + growth * vy,
    ...(focal && { focal: [(focal[0] * count) / growth, (focal[1] * count) / growth] }),
    ...(focalRadius && { focalRadius: focalRadius / growth }),
  };
}

/**
 * Returns the first visible period and the one after the last. Radial gradients start at their focal point.
 */
function shownRange(paint: GradientPaint, { x, y, w, h }: Rect, ctm: Matrix): [number, number] {
  const { x1 = 0, y1 = 0, x2 = 0, y2 = 0 } = paint;
  const [vx, vy] = [x2 - x1, y2 - y1];
  const length = vx * vx + vy * vy;
  if (!length) return [0, 1];
  const places = [x, x + w].flatMap(px =>
    [y, y + h].map(py => {
      const corner = applyMatrix(ctm, px, py);
      const [dx, dy] = [corner.x - x1, corner.y - y1];
      const along = (dx * vx + dy * vy) / length;
      if (paint.type === 'linear') return along;
      return periodAt(paint, along, (dy * vx - dx * vy) / length / (paint.aspect ?? 1));
    }),
  );
  const first = paint.type === 'linear' ? Math.floor(Math.min(...places) + 1e-9) : 0;
  return [first, Math.ceil(Math.max(...places) - 1e-9)];
}

/** Returns the period of a radial gradient at a point, which is given in half axes. */
function periodAt({ focal = [0, 0], focalRadius: r = 0 }: RadialPaint, u: number, v: number): number {
  const [fu, fv] = focal;
  const [du, dv] = [u - fu, v - fv];
  // Finds the circle through the point: as its radius grows, its center moves from the focal point through
  // the origin.
  const a = (1 - r) ** 2 - fu * fu - fv * fv;
  const b = du * fu + dv * fv - r * (1 - r);
  const c = r * r - du * du - dv * dv;
  return a > 0 ? (b + Math.sqrt(Math.max(0, b * b - a * c))) / a : Infinity;
}
