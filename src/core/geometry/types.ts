/** A position in document points (1/72 inch) with y pointing down, or in screen pixels if a name says so. */
export interface Point {
  x: number;
  y: number;
}

/** An unrotated rectangle. `w` and `h` are never negative. */
export interface Rect {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** A rectangle in a coordinate system that is rotated by `angle` degrees around the origin. */
export interface Frame extends Rect {
  angle: number;
}

/**
 * A point of a path with its in-handle and out-handle. A handle at the same position as the point counts as
 * none. Features can add fields such as `corner`, so copy all fields of an anchor.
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

/** How a live corner is rounded. An `r` above 0 enables it. */
export interface CornerRecord {
  r: number;
  type?: CornerType;
  /** With `relative`, `r` is the distance from the corner at which the rounding starts, not the radius. */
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
  /** Degrees clockwise on screen around the center; absent means 0. */
  angle?: number;
}

/** Corners are in clockwise order: top left, top right, bottom right, bottom left. */
export interface RectShape extends TurnedShape {
  kind: 'rect';
  w: number;
  h: number;
  /**
   * One radius for all corners or four separate ones. Stored as entered, even if the outline has to limit
   * them.
   */
  radii?: number | number[];
  /** One type for each corner. Only stored if one of them isn't `round`. */
  cornerTypes?: CornerType[];
  /** How radius fields display and set `radii`; absent means absolute. */
  rounding?: 'relative';
}

/**
 * If both `pieStart` and `pieEnd` are set, the ellipse is a pie: the wedge between them, in degrees
 * counterclockwise on screen.
 */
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

/** The shape that a path was drawn as, stored in its field `shape`, so that it can still be edited as one. */
export type LiveShape = RectShape | EllipseShape | PolygonShape | StarShape | LineShape;
