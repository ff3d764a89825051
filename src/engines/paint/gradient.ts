import { clamp, lerp } from '../../base/numbers';
import type { Cmyk, ColorFields, GradientPaint, GradientStop, Paint } from '../../core/document/paint-types';
import {
  applyLinear,
  applyMatrix,
  cosDegrees,
  invertMatrix,
  isIdentityMatrix,
  matrixScaleFactor,
  sinDegrees,
} from '../../core/geometry/matrix';
import type { Matrix, Point, Rect } from '../../core/geometry/types';
import { isFullBlack } from './chosen-color';
import { colorConverter, hexToRgb, mixColors, type PixelConverter, pixelConverter, rgbToHex } from './color';
import { inksBetween, inksOf } from './named-inks';

/** The start and end of a gradient, and their distance `r`. A radial gradient starts at its center. */
export interface GradientGeometry {
  x1: number;
  y1: number;
  x2: number;
  y2: number;
  r: number;
}

/** The color at a position in a gradient. */
export interface GradientColor {
  color: string;
  opacity: number;
}

export function isGradientPaint(paint: Paint | string | null | undefined): paint is GradientPaint {
  return typeof paint === 'object' && (paint?.type === 'linear' || paint?.type === 'radial');
}

/** Returns the colors in a paint. Images and patterns have none. */
export function colorsOf(paint: Paint): readonly ColorFields[] {
  if (paint.type === 'solid') return [paint];
  if (paint.type === 'freeform') return paint.points;
  return isGradientPaint(paint) ? paint.stops : [];
}

/** Whether any color of a paint lets artwork below it show through. */
export const isTransparentPaint = (paint: Paint | null | undefined): boolean =>
  !!paint && colorsOf(paint).some(({ opacity = 1 }) => opacity < 1);

/** Returns a paint with changed colors. */
export function withColors(paint: Paint, map: <C extends ColorFields>(color: C) => C): Paint {
  if (paint.type === 'solid') return map(paint);
  if (paint.type === 'freeform') return { ...paint, points: paint.points.map(map) };
  return isGradientPaint(paint) ? { ...paint, stops: paint.stops.map(map) } : paint;
}

/** Sorts stops by offset. Stops with the same offset keep their order. */
export function sortedStops(stops: readonly GradientStop[]): GradientStop[] {
  return stops.toSorted((a, b) => a.offset - b.offset);
}

/** Adjusts a position between two stops, so that the midpoint maps to 0.5. */
export function midpointCurve(t: number, midpoint = 0.5): number {
  const middle = clamp(midpoint, 0.01, 0.99);
  return Math.abs(middle - 0.5) < 1e-6 ? t : clamp(t, 0, 1) ** (Math.log(0.5) / Math.log(middle));
}

/** Returns the color at an offset. Before the first and after the last stop, their colors continue. */
export function gradientColorAt(stops: readonly GradientStop[], offset: number): GradientColor {
  const around = stopsAround(stops, offset);
  if (!around) return { color: '#000000', opacity: 1 };
  const [a, b, mix] = around;
  return a === b ? ownColor(a) : colorBetween(a, b, mix);
}

/**
 * Returns the stops on both sides of an offset, and the share of the second one. Returns null if there are no
 * stops.
 */
export function stopsAround(
  stops: readonly GradientStop[],
  offset: number,
): [GradientStop, GradientStop, number] | null {
  const sorted = sortedStops(stops);
  const next = sorted.findIndex(stop => offset <= stop.offset);
  const end = next < 0 ? sorted.at(-1) : sorted[next];
  if (!end) return null;
  if (next <= 0) return [end, end, 0];
  const before = sorted[next - 1];
  const span = end.offset - before.offset;
  return [before, end, span < 1e-9 ? 1 : midpointCurve((offset - before.offset) / span, before.midpoint)];
}

/** A stop with a linear transition to the next one. */
export interface ExpandedStop extends GradientColor {
  offset: number;
  /** The inks, if the stops have some. */
  cmyk?: Cmyk;
}

/**
 * Sorts the stops and approximates midpoints with additional ones, for formats that only support linear
 * transitions.
 */
export function expandedGradientStops(stops: readonly GradientStop[]): ExpandedStop[] {
  return withStopsBetween(stops, isBent);
}

/** Cached results per list of stops, with the converter that they depend on. */
const shown = new WeakMap<readonly GradientStop[], { by: PixelConverter; stops: readonly ExpandedStop[] }>();

/**
 * Does the same for screens, where transitions between inks aren't linear either. Results are cached, since
 * every frame needs them and converting inks is slower than painting.
 */
export function shownGradientStops(stops: readonly GradientStop[]): readonly ExpandedStop[] {
  const by = pixelConverter();
  let known = shown.get(stops);
  if (known?.by !== by) {
    const all = withStopsBetween(stops, (stop, next) => isBent(stop) || mixesInks(stop, next));
    shown.set(stops, (known = { by, stops: all }));
  }
  return known.stops;
}

const SAMPLES = 12;

function withStopsBetween(
  stops: readonly GradientStop[],
  needsMore: (stop: GradientStop, next: GradientStop) => boolean,
): ExpandedStop[] {
  const sorted = sortedStops(stops);
  return sorted.flatMap((stop, i) => {
    const own = { offset: clamp(stop.offset, 0, 1), ...ownColor(stop), cmyk: stop.cmyk };
    const next = sorted[i + 1];
    if (!next || next.offset - stop.offset < 1e-6 || !needsMore(stop, next)) return own;
    const between = Array.from({ length: SAMPLES - 1 }, (_, k) => {
      const t = (k + 1) / SAMPLES;
      const offset = clamp(stop.offset + (next.offset - stop.offset) * t, 0, 1);
      const mix = midpointCurve(t, stop.midpoint);
      const cmyk = stop.cmyk && next.cmyk && inksBetween(stop.cmyk, next.cmyk, mix);
      return { offset, ...colorBetween(stop, next, mix), cmyk };
    });
    return [own, ...between];
  });
}

/** Returns the position of a gradient on an object with these bounds. Without a vector it fits the object. */
export function gradientGeometry(paint: GradientPaint, bounds: Rect): GradientGeometry {
  if (hasGradientVector(paint)) {
    const { x1, y1, x2, y2 } = paint;
    return { x1, y1, x2, y2, r: Math.hypot(x2 - x1, y2 - y1) };
  }
  const { w, h } = bounds;
  const cx = bounds.x + w / 2;
  const cy = bounds.y + h / 2;
  if (paint.type === 'radial') {
    const r = Math.max(w, h) / 2;
    return { x1: cx, y1: cy, x2: cx + r, y2: cy, r };
  }
  const { x: u, y: v } = gradientDirection(paint);
  const half = (Math.abs(u) * w + Math.abs(v) * h) / 2;
  return { x1: cx - u * half, y1: cy - v * half, x2: cx + u * half, y2: cy + v * half, r: 2 * half };
}

/** Returns the gradient with a vector for its present position on these bounds. */
export function absoluteGradient<P extends GradientPaint>(paint: P, bounds: Rect): P {
  const { x1, y1, x2, y2, r } = gradientGeometry(paint, bounds);
  if (paint.type === 'linear' || hasGradientVector(paint)) return { ...paint, x1, y1, x2, y2 };
  const { x: u, y: v } = gradientDirection(paint);
  return { ...paint, x1, y1, x2: x1 + u * r, y2: y1 + v * r };
}

/**
 * Converts a gradient's position to the space that `matrix` maps to the document. If that is stretched or
 * slanted, the end is moved, so that lines of equal color stay perpendicular to a linear gradient in the
 * document.
 */
export function transformGradientGeometry(
  geometry: GradientGeometry,
  matrix: Readonly<Matrix> | null | undefined,
): GradientGeometry {
  if (!matrix || isIdentityMatrix(matrix)) return geometry;
  const inverse = invertMatrix(matrix);
  const { x: x1, y: y1 } = applyMatrix(inverse, geometry.x1, geometry.y1);
  const r = geometry.r / (matrixScaleFactor(matrix) || 1);
  const [dx, dy] = [geometry.x2 - geometry.x1, geometry.y2 - geometry.y1];
  const [a, b, c, d] = matrix;
  const [u, v] = [a * dx + b * dy, c * dx + d * dy];
  const length = (dx * dx + dy * dy) / (u * u + v * v || 1);
  return { x1, y1, x2: x1 + u * length, y2: y1 + v * length, r };
}

/** Returns the focal point of a radial gradient relative to its center, and the inner circle's radius. */
export function radialFocalOffset(
  paint: GradientPaint,
  geometry: GradientGeometry,
  aspect = (paint.type === 'radial' && paint.aspect) || 1,
): Point & { r: number } {
  if (paint.type !== 'radial') return { x: 0, y: 0, r: 0 };
  const r = Math.max(0, (paint.focalRadius ?? 0) * geometry.r);
  if (!paint.focal) return { x: 0, y: 0, r };
  const [along, across] = paint.focal;
  const direction = gradientDirection(paint);
  const axis = hasGradientVector(paint)
    ? { x: geometry.x2 - geometry.x1, y: geometry.y2 - geometry.y1 }
    : { x: direction.x * geometry.r, y: direction.y * geometry.r };
  const point = applyLinear([axis.x, axis.y, -axis.y * aspect, axis.x * aspect, 0, 0], along, across);
  return { ...point, r };
}

/** Whether the gradient has a fixed position instead of fitting its object. */
export function hasGradientVector<P extends GradientPaint>(
  paint: P,
): paint is P & Record<'x1' | 'y1' | 'x2' | 'y2', number> {
  return typeof paint.x1 === 'number';
}

/** Returns the direction of a vector in degrees, counterclockwise on screen. */
export function angleOfVector(dx: number, dy: number): number {
  return (-Math.atan2(dy, dx) * 180) / Math.PI + 0;
}

/** Returns the unit vector of a gradient's angle, which is counterclockwise on screen. */
function gradientDirection({ angle = 0 }: GradientPaint): Point {
  return { x: cosDegrees(angle), y: 0 - sinDegrees(angle) };
}

/** Rotates a gradient that fits its object as `matrix` does. */
export function turnGradient<P extends GradientPaint>(paint: P, matrix: Readonly<Matrix>): P {
  const { x: u, y: v } = gradientDirection(paint);
  const { x, y } = applyLinear(matrix, u, v);
  const angle = angleOfVector(x, y);
  return Math.abs(angle - (paint.angle ?? 0)) % 360 < 1e-9 ? paint : { ...paint, angle };
}

function ownColor({ color, opacity = 1 }: GradientStop): GradientColor {
  return { color, opacity };
}

function colorBetween(a: GradientStop, b: GradientStop, mix: number): GradientColor {
  return {
    color: mixesInks(a, b) ? mixedInks(a, b, mix) : mixColors(a.color, b.color, mix),
    opacity: lerp(a.opacity ?? 1, b.opacity ?? 1, mix),
  };
}

const isBent = ({ midpoint = 0.5 }: GradientStop): boolean => Math.abs(midpoint - 0.5) >= 1e-6;

/**
 * Whether the transition between two stops mixes inks. In print, for example, black turns into blue through a
 * light grayish blue, on screen through a dark one.
 */
const mixesInks = (a: GradientStop, b: GradientStop): boolean => !!(a.cmyk || b.cmyk) && a.color !== b.color;

/**
 * Returns the screen color of mixed inks. Some stops, such as full black, are shown with another color than
 * their inks. The difference is interpolated as well, so that there is no jump.
 */
function mixedInks(a: GradientStop, b: GradientStop, mix: number): string {
  const [from, to] = [a, b].map(stop => {
    const shown = hexToRgb(stop.color);
    const inks = inksOf(stop) ?? colorConverter.toCmyk(shown);
    let printed = colorConverter.toRgb(inks);
    // Keeps the hue of the ink in the grays beside black.
    if (isFullBlack(inks)) printed = { r: printed.g, g: printed.g, b: printed.g };
    return { inks, r: shown.r - printed.r, g: shown.g - printed.g, b: shown.b - printed.b };
  });
  const color = colorConverter.toRgb(inksBetween(from.inks, to.inks, mix));
  for (const key of ['r', 'g', 'b'] as const) color[key] += lerp(from[key], to[key], mix);
  return rgbToHex(color);
}
