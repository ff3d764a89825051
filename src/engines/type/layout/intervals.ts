import type { Point } from '../../../core/geometry/types';
import type { WrapShape } from './layout-types';

/** A free part of a band, from left to right. */
export interface Interval {
  x0: number;
  x1: number;
}

/** The parts of a cell that determine its free intervals. */
export interface CellShape {
  x: number;
  w: number;
  poly: readonly Point[] | null;
  wraps: readonly WrapShape[] | null;
}

/** Returns the intervals of a cell that are free over the whole height of a band. */
export function bandIntervals(cell: CellShape, inset: number, top: number, bottom: number): Interval[] {
  const free = cell.poly
    ? insideOverBand(cell.poly, top, bottom, inset)
    : [{ x0: cell.x + inset, x1: cell.x + cell.w - inset }];
  return (cell.wraps ?? []).reduce((rest, wrap) => subtractWrap(rest, wrap, top, bottom), free);
}

/** Returns where a horizontal line is inside a polygon, with the even-odd rule. */
function scanIntervals(polygon: readonly Point[], y: number): Interval[] {
  const crossings: number[] = [];
  let a = polygon[polygon.length - 1];
  for (const b of polygon) {
    if (a.y > y !== b.y > y) crossings.push(a.x + ((b.x - a.x) * (y - a.y)) / (b.y - a.y));
    a = b;
  }
  crossings.sort((p, q) => p - q);
  const intervals: Interval[] = [];
  for (let i = 1; i < crossings.length; i += 2) intervals.push({ x0: crossings[i - 1], x1: crossings[i] });
  return intervals;
}

/** Returns the intersection of two lists of intervals. */
function intersectIntervals(a: readonly Interval[], b: readonly Interval[]): Interval[] {
  const common: Interval[] = [];
  for (const p of a) {
    for (const q of b) {
      const x0 = Math.max(p.x0, q.x0);
      const x1 = Math.min(p.x1, q.x1);
      if (x1 > x0) common.push({ x0, x1 });
    }
  }
  return common.sort((p, q) => p.x0 - q.x0);
}

const heights = new WeakMap<readonly Point[], readonly [top: number, bottom: number]>();

/** Returns the top and bottom of a polygon. Cached, since many lines check many polygons. */
function heightOf(polygon: readonly Point[]): readonly [top: number, bottom: number] {
  let height = heights.get(polygon);
  if (!height) {
    let [top, bottom] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
    for (const { y } of polygon) {
      top = Math.min(top, y);
      bottom = Math.max(bottom, y);
    }
    heights.set(polygon, (height = [top, bottom]));
  }
  return height;
}

/** Returns the horizontal extent of a polygon within a band, or null. */
function polygonBandSpan(polygon: readonly Point[], top: number, bottom: number): Interval | null {
  let x0 = Number.POSITIVE_INFINITY;
  let x1 = Number.NEGATIVE_INFINITY;
  const widen = (x: number) => {
    if (x < x0) x0 = x;
    if (x > x1) x1 = x;
  };
  let a = polygon[polygon.length - 1];
  for (const b of polygon) {
    if (Math.max(a.y, b.y) >= top && Math.min(a.y, b.y) <= bottom) {
      if (a.y >= top && a.y <= bottom) widen(a.x);
      if (b.y >= top && b.y <= bottom) widen(b.x);
      for (const y of [top, bottom]) {
        if ((a.y - y) * (b.y - y) < 0) widen(a.x + ((b.x - a.x) * (y - a.y)) / (b.y - a.y));
      }
    }
    a = b;
  }
  return x1 >= x0 ? { x0, x1 } : null;
}

/** Returns what a wrap object leaves free: everything beside it, or only its inside with `invert`. */
export function subtractWrap(
  intervals: readonly Interval[],
  wrap: WrapShape,
  top: number,
  bottom: number,
): Interval[] {
  const offset = wrap.offset ?? 0;
  if (wrap.invert) {
    const allowed = wrap.polys.flatMap(polygon => insideOverBand(polygon, top, bottom, offset));
    return intersectIntervals(intervals, allowed);
  }
  let rest = [...intervals];
  for (const polygon of wrap.polys) {
    const [highest, lowest] = heightOf(polygon);
    if (highest > bottom + offset || lowest < top - offset) continue;
    const span = polygonBandSpan(polygon, top - offset, bottom + offset);
    if (!span) continue;
    const from = span.x0 - offset;
    const to = span.x1 + offset;
    // A negative offset can shrink the object to nothing.
    if (to <= from) continue;
    rest = rest.flatMap(({ x0, x1 }) => {
      if (x1 <= from || x0 >= to) return [{ x0, x1 }];
      const parts: Interval[] = [];
      if (x0 < from) parts.push({ x0, x1: from });
      if (x1 > to) parts.push({ x0: to, x1 });
      return parts;
    });
  }
  return rest;
}

/** Returns the intervals that are inside a polygon at the top, middle, and bottom of a band. */
function insideOverBand(polygon: readonly Point[], top: number, bottom: number, inset: number): Interval[] {
  const middle = scanIntervals(polygon, (top + bottom) / 2);
  return intersectIntervals(
    intersectIntervals(scanIntervals(polygon, top), middle),
    scanIntervals(polygon, bottom),
  )
    .map(({ x0, x1 }) => ({ x0: x0 + inset, x1: x1 - inset }))
    .filter(({ x0, x1 }) => x1 > x0);
}
