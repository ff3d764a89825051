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

interface TurnedShape {
  cx: number;
  cy: number;
  /** Degrees clockwise on screen about the centre; absent means 0. */
  angle?: number;
}

/** Corners count clockwise from the top left: top left, top right, bottom right, bottom left. */
export interface RectShape extends TurnedShape {
  kind: 'rect';
  w: number;
  h: number;
  /** One radius for all corners or four; kept as given, even where the outline has to limit them. */
  radii?: number | number[];
  /** Four types, stored only while one of them isn't `round`. */
  cornerTypes?: CornerType[];
  /** How radius fields read and write `radii`; absent means absolute. */
  rounding?: 'relative';
}

/** With both ends set a pie: the wedge counter-clockwise on screen from `pieStart` to `pieEnd`, in degrees. */
export interface EllipseShape extends TurnedShape {
  kind: 'ellipse';
  w: number;
  h: number;
  pieStart?: number;
  pieEnd?: number;
}

export interface PolygonShape extends TurnedShape {
  kind: 'polygon';
  r: number;
  sides: number;
}

export interface StarShape extends TurnedShape {
  kind: 'star';
  /** Outer radius. */
  r1: number;
  /** Inner radius. */
  r2: number;
  points: number;
}

export interface LineShape {
  kind: 'line';
  x1: number;
  y1: number;
  x2: number;
  y2: number;
}

/** What a path remembers of the shape it was drawn as (its field `shape`), so that it stays editable as one. */
export type LiveShape = RectShape | EllipseShape | PolygonShape | StarShape | LineShape;
