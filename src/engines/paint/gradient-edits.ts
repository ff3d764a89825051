import { clamp, roundTo, wholeTurn } from '../../base/numbers';
import type {
  ColorFields,
  FreeformPaint,
  FreeformPoint,
  GradientPaint,
  GradientStop,
} from '../../core/document/paint-types';
import { cosDegrees, sinDegrees } from '../../core/geometry/matrix';
import { chosenColor } from './chosen-color';
import { fittingPaint } from './fitting-paint';
import { angleOfVector, gradientColorAt, hasGradientVector, sortedStops } from './gradient';

/** A changed gradient, and the index of the changed stop or -1. */
export interface StopEdit<P extends GradientPaint = GradientPaint> {
  paint: P;
  index: number;
}

/** The default gradient until another one was used. */
export const DEFAULT_GRADIENT: GradientPaint = Object.freeze({
  type: 'linear',
  angle: 0,
  stops: Object.freeze([
    Object.freeze({ offset: 0, color: '#ffffff', opacity: 1 }),
    Object.freeze({ offset: 1, color: '#000000', opacity: 1 }),
  ]) as unknown as GradientStop[],
});

/** Sorts the stops, and returns the new index of the stop at `index`. */
function sortStops<P extends GradientPaint>(paint: P, index: number): StopEdit<P> {
  const stop = paint.stops[index];
  const stops = sortedStops(paint.stops);
  return { paint: { ...paint, stops }, index: stop ? stops.indexOf(stop) : -1 };
}

/** Adds a stop without changing the colors. */
export function addStop<P extends GradientPaint>(paint: P, offset: number): StopEdit<P> {
  const place = clamp(offset, 0, 1);
  const { color, opacity } = gradientColorAt(paint.stops, place);
  const stop: GradientStop = { offset: place, color, opacity: roundTo(opacity, 3) };
  return sortStops({ ...paint, stops: [...paint.stops, stop] }, paint.stops.length);
}

/** Removes a stop unless only two are left. */
export function removeStop<P extends GradientPaint>(paint: P, index: number): P {
  if (paint.stops.length <= 2 || !paint.stops[index]) return paint;
  return { ...paint, stops: paint.stops.toSpliced(index, 1) };
}

export function moveStop<P extends GradientPaint>(paint: P, index: number, offset: number): StopEdit<P> {
  return sortStops(updateStop(paint, index, { offset: clamp(offset, 0, 1) }), index);
}

export function updateStop<P extends GradientPaint>(
  paint: P,
  index: number,
  patch: Partial<GradientStop>,
): P {
  const stops = paint.stops.map((stop, i) => (i === index ? recolored(stop, patch) : stop));
  return { ...paint, stops };
}

export function setStopMidpoint<P extends GradientPaint>(paint: P, index: number, midpoint: number): P {
  return updateStop(paint, index, { midpoint: clamp(midpoint, 0.05, 0.95) });
}

/**
 * Changes fields of a solid paint, stop, or color point. A new color replaces the inks or removes them;
 * otherwise the old inks would still be printed.
 */
export function recolored<T extends Partial<ColorFields>>(record: T, patch: Partial<T>): T {
  const changed = { ...record, ...patch };
  if (patch.color === undefined) return changed;
  if (!patch.cmyk) delete changed.cmyk;
  if (!patch.mode) delete changed.mode;
  return changed;
}

/** Reverses the stops. Angle and vector stay the same. */
export function reverseGradient<P extends GradientPaint>(paint: P): P {
  const sorted = sortedStops(paint.stops);
  const stops = sorted.toReversed().map((stop, k) => {
    const { midpoint: _, ...reversed } = { ...stop, offset: clamp(1 - stop.offset, 0, 1) };
    const midpoint = sorted[sorted.length - 2 - k]?.midpoint;
    return midpoint === undefined ? reversed : { ...reversed, midpoint: 1 - midpoint };
  });
  return { ...paint, stops };
}

/** Returns the direction in degrees, counterclockwise on screen. A vector takes precedence over the angle. */
export function gradientAngle(paint: GradientPaint): number {
  if (!hasGradientVector(paint)) return paint.angle ?? 0;
  return angleOfVector(paint.x2 - paint.x1, paint.y2 - paint.y1);
}

/** Limits an angle to (−180, 180] and rounds it to a thousandth. */
export function normalizeGradientAngle(degrees: number): number {
  const angle = wholeTurn(degrees + 180) - 180;
  return Math.abs(angle + 180) < 1e-9 ? 180 : roundTo(angle, 3);
}

export function setGradientVector<P extends GradientPaint>(
  paint: P,
  x1: number,
  y1: number,
  x2: number,
  y2: number,
): P {
  const moved = { ...paint, x1, y1, x2, y2 };
  return { ...moved, angle: normalizeGradientAngle(gradientAngle(moved)) };
}

/**
 * Rotates a gradient. If it has a vector, a radial one turns around its center, a linear one around the
 * vector's midpoint.
 */
export function setGradientAngle<P extends GradientPaint>(paint: P, degrees: number): P {
  const angle = normalizeGradientAngle(degrees);
  if (!hasGradientVector(paint)) return { ...paint, angle };
  const { x1, y1, x2, y2 } = paint;
  const length = Math.hypot(x2 - x1, y2 - y1);
  const [dx, dy] = [length * cosDegrees(angle), -length * sinDegrees(angle)];
  if (paint.type === 'radial') return { ...paint, angle, x2: x1 + dx, y2: y1 + dy };
  const [mx, my] = [(x1 + x2) / 2, (y1 + y2) / 2];
  return { ...paint, angle, x1: mx - dx / 2, y1: my - dy / 2, x2: mx + dx / 2, y2: my + dy / 2 };
}

/** Removes the vector, so that the gradient fits its object again. */
export function dropGradientVector<P extends GradientPaint>(paint: P): P {
  const { x1, y1, x2, y2, ...rest } = paint;
  return rest as P;
}

/** Returns a gradient for use on other objects, without its position and swatch. */
export function stripGradientGeometry<P extends GradientPaint>(paint: P): P {
  const { swatchId, ...rest } = fittingPaint(paint);
  return rest as P;
}

/** Projects a point on a vector. Returns 0 at its start and 1 at its end. */
export function projectOnVector(
  { x1, y1, x2, y2 }: { x1: number; y1: number; x2: number; y2: number },
  x: number,
  y: number,
): number {
  const square = (x2 - x1) ** 2 + (y2 - y1) ** 2;
  return square < 1e-12 ? 0 : ((x - x1) * (x2 - x1) + (y - y1) * (y2 - y1)) / square;
}

/** Converts a paint to another type of gradient with the same colors. */
export function convertGradientType(
  paint: GradientPaint | FreeformPaint,
  type: 'linear' | 'radial' | 'freeform',
): GradientPaint | FreeformPaint {
  if (paint.type === type) return paint;
  if (type === 'freeform') return freeformFromGradient(paint as GradientPaint);
  if (paint.type !== 'freeform') return { ...paint, type } as GradientPaint;
  const points: ColorFields[] = paint.points.length ? [...paint.points] : [{ color: '#000000' }];
  if (points.length === 1) points.push(points[0]);
  const stops = points.map((point, i) => ({
    offset: i / (points.length - 1),
    ...chosenColor(point),
    opacity: point.opacity ?? 1,
  }));
  return { type, angle: 0, stops };
}

/**
 * Converts stops to color points: along the direction of a linear gradient, or outward from the center of a
 * radial one.
 */
function freeformFromGradient(paint: GradientPaint): FreeformPaint {
  const angle = gradientAngle(paint);
  const [u, v] = [cosDegrees(angle), 0 - sinDegrees(angle)];
  const at = (stop: GradientStop, x: number, y: number): FreeformPoint => ({
    x: clamp(x, 0, 1),
    y: clamp(y, 0, 1),
    ...chosenColor(stop),
    ...(stop.opacity === undefined || stop.opacity === 1 ? {} : { opacity: stop.opacity }),
    spread: 0,
  });
  const stops = sortedStops(paint.stops);
  if (paint.type === 'linear') {
    const reach = (Math.abs(u) + Math.abs(v)) / 2;
    const points = stops.map(stop => {
      const from = (2 * stop.offset - 1) * reach;
      return at(stop, 0.5 + u * from, 0.5 + v * from);
    });
    return { type: 'freeform', mode: 'points', points };
  }
  return { type: 'freeform', mode: 'points', points: stops.flatMap(stop => ring(stop, at)) };
}

/** Returns one point in the center for the innermost color, and four points around it for any other. */
function ring(
  stop: GradientStop,
  at: (stop: GradientStop, x: number, y: number) => FreeformPoint,
): FreeformPoint[] {
  const from = clamp(stop.offset, 0, 1) / 2;
  if (from < 0.01) return [at(stop, 0.5, 0.5)];
  return [
    [-from, -from],
    [from, -from],
    [from, from],
    [-from, from],
  ].map(([dx, dy]) => at(stop, 0.5 + dx, 0.5 + dy));
}
