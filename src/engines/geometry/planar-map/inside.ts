import type { Pair } from './planar-types';

/**
 * Calls `visit` with the x of each intersection of a polygon and a horizontal line, and whether the polygon
 * goes down there. Vertices on the line count as above it.
 */
export function crossLevel(
  poly: readonly Pair[],
  y: number,
  visit: (x: number, isDown: boolean) => void,
): void {
  let [x0, y0] = poly[poly.length - 1] ?? [0, 0];
  for (const [x1, y1] of poly) {
    if (y0 > y !== y1 > y) visit(x0 + ((y - y0) * (x1 - x0)) / (y1 - y0), y1 > y0);
    x0 = x1;
    y0 = y1;
  }
}

/** Whether a point is inside a polygon. */
export function isInside(poly: readonly Pair[], x: number, y: number): boolean {
  let inside = false;
  crossLevel(poly, y, at => {
    if (at > x) inside = !inside;
  });
  return inside;
}

/** Returns the winding number of polygons around a point. */
export function windingAt(polys: readonly (readonly Pair[])[], x: number, y: number): number {
  let winding = 0;
  for (const poly of polys)
    crossLevel(poly, y, (at, isDown) => {
      if (at > x) winding += isDown ? 1 : -1;
    });
  return winding;
}
