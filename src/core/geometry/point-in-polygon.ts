import type { Point } from './types';

/** Returns true if a point lies inside a polygon, by the even-odd rule. */
export function pointInPolygon(x: number, y: number, points: readonly Point[]): boolean {
  let inside = false;
  let b = points.at(-1);
  for (const a of points) {
    if (b && a.y > y !== b.y > y && x < ((b.x - a.x) * (y - a.y)) / (b.y - a.y) + a.x) inside = !inside;
    b = a;
  }
  return inside;
}
