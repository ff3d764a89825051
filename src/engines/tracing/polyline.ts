/** Short lines come by the ten thousand: plain arrays are made much faster than typed ones. */
export interface Polyline {
  xs: number[];
  ys: number[];
}

export type Vector = readonly [number, number];

/**
 * Over how many points the direction of a line of `count` points is taken: over fewer, the steps between pixels decide, and
 * long lines bend less.
 */
export function tangentReach(count: number): number {
  return Math.max(8, Math.round(count / 48));
}

/** The direction of a vector; none for one without length. */
export function unit(x: number, y: number): Vector {
  const length = Math.hypot(x, y);
  return length < 1e-12 ? [0, 0] : [x / length, y / length];
}
