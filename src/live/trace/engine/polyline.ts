/** Short lines come by the ten thousand: plain arrays are made much faster than typed ones. */
export interface Polyline {
  xs: number[];
  ys: number[];
}

export type Vector = readonly [number, number];

/** Directions are taken over so many points: over fewer, the steps between pixels decide. */
export const TANGENT_REACH = 8;

/** The direction of a vector; none for one without length. */
export function unit(x: number, y: number): Vector {
  const length = Math.hypot(x, y);
  return length < 1e-12 ? [0, 0] : [x / length, y / length];
}
