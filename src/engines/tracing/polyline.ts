/**
 * A line of points. Uses plain arrays, which are much faster to create than typed ones for thousands of short
 * lines.
 */
export interface Polyline {
  xs: number[];
  ys: number[];
}

export type Vector = readonly [number, number];

/**
 * Returns how many points are used to measure the direction of a line of `count` points. With fewer points,
 * pixel steps would distort the direction. Long lines bend less, so more points can be used.
 */
export function tangentReach(count: number): number {
  return Math.max(8, Math.round(count / 48));
}

/** Returns the unit vector, or a zero vector if there is no length. */
export function unit(x: number, y: number): Vector {
  const length = Math.hypot(x, y);
  return length < 1e-12 ? [0, 0] : [x / length, y / length];
}
