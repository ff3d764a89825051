import type { DxfPoint } from '../curves/path-builder';
import { dashesBetween, dot, HATCH_EPSILON, type HatchFrame } from './pattern';

/** A dash of a hatch. The ends of a dot are equal. */
export type HatchSegment = [x0: number, y0: number, x1: number, y1: number];

/** Returns the parts of a line inside an area, as distances from a point on it. */
type Within = (origin: DxfPoint, direction: DxfPoint) => [from: number, to: number][];

/**
 * Returns all dashes that families of lines draw in an area with the given corners; null if there are more
 * than `most`.
 */
export function hatchSegments(
  frames: readonly HatchFrame[],
  corners: readonly DxfPoint[],
  within: Within,
  most: number,
): HatchSegment[] | null {
  const segments: HatchSegment[] = [];
  for (const frame of frames) {
    const { d, n, p, period, dashed, line } = frame;
    let [first, last] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
    for (const corner of corners) {
      const across = (dot(corner, n) - dot(line.base, n)) / p;
      first = Math.min(first, Math.floor(across));
      last = Math.max(last, Math.ceil(across));
    }
    if (!(last - first < most)) return null;
    for (let k = first; k <= last; k++) {
      const origin: DxfPoint = [line.base[0] + k * line.offset[0], line.base[1] + k * line.offset[1]];
      for (const [from, to] of within(origin, d)) {
        if (dashed && !((to - from) / period < most)) return null;
        for (const [a, b] of dashesBetween(frame, from, to)) {
          segments.push([
            origin[0] + a * d[0],
            origin[1] + a * d[1],
            origin[0] + b * d[0],
            origin[1] + b * d[1],
          ]);
          if (segments.length >= most) return null;
        }
      }
    }
  }
  return segments;
}

/** Returns the part of a line inside the rectangle from the origin to (w, h); null if it is outside. */
export function clipLineToRect(
  origin: DxfPoint,
  direction: DxfPoint,
  w: number,
  h: number,
): [from: number, to: number] | null {
  let [from, to] = [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (const [at, step, size] of [
    [origin[0], direction[0], w],
    [origin[1], direction[1], h],
  ]) {
    if (Math.abs(step) < HATCH_EPSILON) {
      const slack = HATCH_EPSILON * size;
      if (at < -slack || at > size + slack) return null;
      continue;
    }
    const [a, b] = [-at / step, (size - at) / step];
    from = Math.max(from, Math.min(a, b));
    to = Math.min(to, Math.max(a, b));
  }
  // Rounded, a line that only touches a corner would be a dot there.
  return to - from > HATCH_EPSILON * (w + h) ? [from, to] : null;
}

/** Returns the parts of a line inside polygons. Overlapping polygons cut holes into each other. */
export function clipLineToPolygons(
  origin: DxfPoint,
  direction: DxfPoint,
  polygons: readonly (readonly DxfPoint[])[],
): [from: number, to: number][] {
  const crossings: number[] = [];
  const side = ([x, y]: DxfPoint) => direction[0] * (y - origin[1]) - direction[1] * (x - origin[0]);
  const along = ([x, y]: DxfPoint) => direction[0] * (x - origin[0]) + direction[1] * (y - origin[1]);
  for (const polygon of polygons) {
    let before = polygon[polygon.length - 1];
    let sideBefore = side(before);
    for (const point of polygon) {
      const here = side(point);
      if (here < 0 !== sideBefore < 0) {
        const share = sideBefore / (sideBefore - here);
        crossings.push(along(before) + share * (along(point) - along(before)));
      }
      [before, sideBefore] = [point, here];
    }
  }
  crossings.sort((a, b) => a - b);
  const parts: [number, number][] = [];
  for (let i = 0; i + 1 < crossings.length; i += 2)
    if (crossings[i + 1] > crossings[i]) parts.push([crossings[i], crossings[i + 1]]);
  return parts;
}
