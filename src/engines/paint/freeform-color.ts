import { clamp, lerp } from '../../base/numbers';
import type { FreeformPaint } from '../../core/document/paint-types';
import { hexToRgb, type Rgb, rgbToHex } from './color';

/** A color with an opacity from 0 to 1. */
export interface Rgba extends Rgb {
  a: number;
}

/** A color point with parsed color. */
interface PreparedPoint extends Rgba {
  x: number;
  y: number;
  spread: number;
}

/** A freeform gradient prepared for many lookups. */
interface PreparedFreeform {
  /** Points that aren't on a line. */
  free: readonly PreparedPoint[];
  segments: readonly (readonly [PreparedPoint, PreparedPoint])[];
}

/** Left, top, right, and bottom as fractions of the object's frame. */
export type FrameRect = readonly [left: number, top: number, right: number, bottom: number];

const TRANSPARENT: Readonly<Rgba> = { r: 0, g: 0, b: 0, a: 0 };

/**
 * Prepares a freeform gradient. Only the lines mode has segments. Segments with missing or equal points are
 * skipped.
 */
function freeformEvaluator(paint: FreeformPaint): PreparedFreeform {
  const points = paint.points.map(({ x, y, color, opacity = 1, spread = 0 }) => ({
    x,
    y,
    ...hexToRgb(color),
    a: opacity,
    spread: clamp(spread, 0, 1),
  }));
  const segments: [PreparedPoint, PreparedPoint][] = [];
  for (const line of (paint.mode === 'lines' && paint.lines) || []) {
    for (let k = 1; k < line.length; k++) {
      const [a, b] = [points[line[k - 1]], points[line[k]]];
      if (a && b && a !== b) segments.push([a, b]);
    }
  }
  const joined = new Set(segments.flat());
  return { free: points.filter(point => !joined.has(point)), segments };
}

/**
 * Returns the color at a position in the frame, whose width is `aspect` times its height. Points and lines
 * are weighted by the inverse square of their distance. Within its spread, a point or line has its pure
 * color.
 */
function freeformColorAt({ free, segments }: PreparedFreeform, u: number, v: number, aspect: number): Rgba {
  // Measures distances as in the document, as fractions of the frame's diagonal.
  const across = Math.sqrt(aspect);
  const down = 1 / across;
  const diagonal = Math.hypot(across, down);
  const [x, y] = [u * across, v * down];
  let [r, g, b, a, weights] = [0, 0, 0, 0, 0];
  for (const point of free) {
    const away = Math.hypot(point.x * across - x, point.y * down - y) / diagonal;
    const d = Math.max(0, away - point.spread);
    if (d < 1e-6) return { r: point.r, g: point.g, b: point.b, a: point.a };
    const weight = 1 / (d * d);
    r += point.r * weight;
    g += point.g * weight;
    b += point.b * weight;
    a += point.a * weight;
    weights += weight;
  }
  for (const [from, to] of segments) {
    const [x0, y0] = [from.x * across, from.y * down];
    const [dx, dy] = [to.x * across - x0, to.y * down - y0];
    const square = dx * dx + dy * dy;
    const t = square ? clamp(((x - x0) * dx + (y - y0) * dy) / square, 0, 1) : 0;
    const away = Math.hypot(x0 + dx * t - x, y0 + dy * t - y) / diagonal;
    const d = Math.max(0, away - lerp(from.spread, to.spread, t));
    if (d < 1e-6) {
      return {
        r: lerp(from.r, to.r, t),
        g: lerp(from.g, to.g, t),
        b: lerp(from.b, to.b, t),
        a: lerp(from.a, to.a, t),
      };
    }
    const weight = 1 / (d * d);
    r += lerp(from.r, to.r, t) * weight;
    g += lerp(from.g, to.g, t) * weight;
    b += lerp(from.b, to.b, t) * weight;
    a += lerp(from.a, to.a, t) * weight;
    weights += weight;
  }
  return weights ? { r: r / weights, g: g / weights, b: b / weights, a: a / weights } : { ...TRANSPARENT };
}

/** Returns the color at a single position. */
export function freeformColorAtPaint(paint: FreeformPaint, u: number, v: number, aspect: number): Rgba {
  return freeformColorAt(freeformEvaluator(paint), u, v, aspect);
}

/** Renders a part of the frame as RGBA pixels. */
export function rasterizeFreeform(
  paint: FreeformPaint,
  width: number,
  height: number,
  aspect: number,
  [left, top, right, bottom]: FrameRect,
): Uint8ClampedArray<ArrayBuffer> {
  const pixels = new Uint8ClampedArray(4 * width * height);
  const prepared = freeformEvaluator(paint);
  let at = 0;
  for (let row = 0; row < height; row++) {
    const v = top + ((row + 0.5) / height) * (bottom - top);
    for (let column = 0; column < width; column++) {
      const u = left + ((column + 0.5) / width) * (right - left);
      const { r, g, b, a } = freeformColorAt(prepared, u, v, aspect);
      pixels[at++] = r;
      pixels[at++] = g;
      pixels[at++] = b;
      pixels[at++] = 255 * a;
    }
  }
  paint.onPlate?.(pixels);
  return pixels;
}

/** Returns an average color, for uses that don't support freeform gradients. */
export function freeformAverageColor({ points }: FreeformPaint): string {
  const sum = { r: 0, g: 0, b: 0 };
  for (const { color } of points) {
    const { r, g, b } = hexToRgb(color);
    sum.r += r;
    sum.g += g;
    sum.b += b;
  }
  const count = points.length || 1;
  return rgbToHex({ r: sum.r / count, g: sum.g / count, b: sum.b / count });
}
