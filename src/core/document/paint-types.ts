import type { Matrix } from '../geometry/types';

/** CMYK ink in percent. */
export interface Cmyk {
  c: number;
  m: number;
  y: number;
  k: number;
}

/** What a solid paint and a gradient stop say about their one colour. */
export interface ColorFields {
  /** sRGB as `#rrggbb`. */
  color: string;
  /** 0 to 1; absent means 1. */
  opacity?: number;
  /** The global swatch whose colour this one follows. */
  swatchId?: string;
  /** 0 to 1 on a linked colour; absent means all of it. `color` already holds the tinted colour. */
  tint?: number;
  mode?: 'cmyk' | 'rgb';
  /** The ink values that `color` was computed from. Whoever writes another `color` drops them. */
  cmyk?: Cmyk;
}

export interface SolidPaint extends ColorFields {
  type: 'solid';
  /** Equal to `color` where a web page that shows the drawing is to choose it, until somebody gives it another one. */
  pageColor?: string;
}

export interface GradientStop extends ColorFields {
  offset: number;
  /** Where between this stop and the next the colour is half-way, 0 to 1; absent means 0.5. */
  midpoint?: number;
}

interface GradientFields {
  stops: GradientStop[];
  /** Degrees, counter-clockwise on screen; read only while the gradient has no vector of its own. */
  angle: number;
  /** The gradient vector in document points, all four or none; without it the gradient fits the object. */
  x1?: number;
  y1?: number;
  x2?: number;
  y2?: number;
  /** How a gradient runs on a stroke; absent means within the stroked shape. */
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
  /** Polylines as lists of point indexes, along which colour spreads in the mode `lines`. */
  lines?: number[][];
  /** Leads from the unit square onto the document; without it the gradient fits the object's frame. */
  frame?: Matrix;
  swatchId?: string;
  /** Turns its pixels, in place, into what a plate shows of them. No document has it. */
  onPlate?(pixels: Uint8ClampedArray): void;
}

export interface PatternPaint {
  type: 'pattern';
  id: string;
  transform?: Matrix;
}

/** A fill or stroke. No paint is null. Records are shared: a change makes a new one. */
export type Paint = SolidPaint | LinearPaint | RadialPaint | FreeformPaint | PatternPaint;

/** Stands for a value that differs across a selection or a range of text. */
export type Mixed = 'mixed';
