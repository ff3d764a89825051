import type { Matrix } from '../geometry/types';

/** CMYK ink in percent. */
export interface Cmyk {
  c: number;
  m: number;
  y: number;
  k: number;
}

/** The color of a solid paint or of a gradient stop. */
export interface ColorFields {
  /** sRGB as `#rrggbb`. */
  color: string;
  /** 0 to 1; absent means 1. */
  opacity?: number;
  /** Id of the global swatch that the color follows. */
  swatchId?: string;
  /** Tint of a linked color, 0 to 1; absent means 1. `color` is already tinted. */
  tint?: number;
  mode?: 'cmyk' | 'rgb';
  /** The ink values that `color` was computed from. Remove them when you change `color`. */
  cmyk?: Cmyk;
}

export interface SolidPaint extends ColorFields {
  type: 'solid';
  /**
   * Equal to `color` if the web page that shows the drawing sets the color. Any other value of `color` ends
   * that.
   */
  pageColor?: string;
}

export interface GradientStop extends ColorFields {
  offset: number;
  /** Position between this stop and the next where their colors mix equally, 0 to 1; absent means 0.5. */
  midpoint?: number;
}

interface GradientFields {
  stops: GradientStop[];
  /** Degrees, counterclockwise on screen. Only used if the gradient has no vector. */
  angle: number;
  /** The gradient vector in document points, all four or none. Without it the gradient fits the object. */
  x1?: number;
  y1?: number;
  x2?: number;
  y2?: number;
  /** How a gradient is applied to a stroke; absent means within the stroked shape. */
  strokeApply?: 'along' | 'across';
  swatchId?: string;
}

export interface LinearPaint extends GradientFields {
  type: 'linear';
}

export interface RadialPaint extends GradientFields {
  type: 'radial';
  /** Radius across the main axis divided by the radius along it; absent means 1. */
  aspect?: number;
  /** The focal point in units of the radius, along and across the main axis. */
  focal?: [number, number];
  /** Radius of the focal circle as a fraction of the radius. */
  focalRadius?: number;
}

export type GradientPaint = LinearPaint | RadialPaint;

/** `x` and `y` run from 0 to 1 over the gradient's frame; `spread` is a fraction of its diagonal. */
export interface FreeformPoint extends ColorFields {
  x: number;
  y: number;
  spread?: number;
}

export interface FreeformPaint {
  type: 'freeform';
  mode: 'points' | 'lines';
  points: FreeformPoint[];
  /** Polylines as lists of point indexes. In the mode `lines`, colors spread along them. */
  lines?: number[][];
  /** Maps the unit square to the document. Without it the gradient fits the object's frame. */
  frame?: Matrix;
  swatchId?: string;
  /** Converts the gradient's pixels, in place, to what a plate shows. Never stored in documents. */
  onPlate?(pixels: Uint8ClampedArray): void;
}

export interface PatternPaint {
  type: 'pattern';
  id: string;
  transform?: Matrix;
}

/** A fill or stroke; null means no paint. Immutable. */
export type Paint = SolidPaint | LinearPaint | RadialPaint | FreeformPaint | PatternPaint;

/** Stands for a value that differs across a selection or a range of text. */
export type Mixed = 'mixed';
