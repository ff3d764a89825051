/** A place in document points (1/72 inch) with y pointing down, or in screen pixels where a name says so. */
export interface Point {
  x: number;
  y: number;
}

/** An upright rectangle; `w` and `h` are never negative. */
export interface Rect {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** A rectangle measured in a frame that is turned by `angle` degrees about its own centre. */
export interface Frame extends Rect {
  angle: number;
}

/**
 * A point of a path with its in-handle and out-handle. A handle that equals its point is no handle.
 * Features may add fields (`corner`); whoever copies an anchor carries them along.
 */
export interface Anchor {
  x: number;
  y: number;
  ix: number;
  iy: number;
  ox: number;
  oy: number;
  corner?: CornerRecord;
}

/** How a live corner is rounded; `r` above 0 switches it on. */
export interface CornerRecord {
  r: number;
  type?: CornerType;
  /** With `relative`, `r` is the distance from the corner at which the rounding starts, not its radius. */
  rounding?: 'relative' | 'absolute';
}

export type CornerType = 'round' | 'inverted' | 'chamfer';

export interface Subpath {
  anchors: Anchor[];
  closed: boolean;
}

/** Start point, first control point, second control point, end point of a cubic curve. */
export type Segment = [number, number, number, number, number, number, number, number];

/** The six numbers (a, b, c, d, e, f) that map (x, y) to (a·x + c·y + e, b·x + d·y + f). */
export type Matrix = [number, number, number, number, number, number];
