import type { Point } from '../../core/geometry/types';

/**
 * The options of distortion effects. Their geometry is in a separate module that is only loaded when needed.
 */

/** The warp styles in menu order. */
export const WARP_STYLES = Object.freeze([
  { id: 'arc', label: 'Arc' },
  { id: 'arcLower', label: 'Arc Lower' },
  { id: 'arcUpper', label: 'Arc Upper' },
  { id: 'arch', label: 'Arch' },
  { id: 'bulge', label: 'Bulge' },
  { id: 'shellLower', label: 'Shell Lower' },
  { id: 'shellUpper', label: 'Shell Upper' },
  { id: 'flag', label: 'Flag' },
  { id: 'wave', label: 'Wave' },
  { id: 'fish', label: 'Fish' },
  { id: 'rise', label: 'Rise' },
  { id: 'fisheye', label: 'Fisheye' },
  { id: 'inflate', label: 'Inflate' },
  { id: 'squeeze', label: 'Squeeze' },
  { id: 'twist', label: 'Twist' },
] as const);

export type WarpStyle = (typeof WARP_STYLES)[number]['id'];

export interface WarpOptions {
  style: WarpStyle;
  /** From -1 to 1. */
  bend: number;
  /** Whether the warp is vertical. */
  vertical: boolean;
  /** How much the height increases from left to right, and the width from top to bottom, from -1 to 1. */
  distortH: number;
  distortV: number;
}

export const DEFAULT_WARP: Readonly<WarpOptions> = Object.freeze({
  style: 'arc',
  bend: 0.5,
  vertical: false,
  distortH: 0,
  distortV: 0,
});

/** The available shapes in menu order. */
export const CONVERT_SHAPE_KINDS = Object.freeze([
  { id: 'rectangle', label: 'Rectangle' },
  { id: 'roundedRectangle', label: 'Rounded Rectangle' },
  { id: 'ellipse', label: 'Ellipse' },
] as const);

export interface ConvertShapeOptions {
  shape: (typeof CONVERT_SHAPE_KINDS)[number]['id'];
  sizeMode: 'relative' | 'absolute';
  width: number;
  height: number;
  /** For `relative`, how much larger the shape is than the bounding box, on each side. */
  extraW: number;
  extraH: number;
  radius: number;
}

/**
 * The corners of an undistorted box as fractions of its size: top left, top right, bottom right, bottom left.
 */
export const UNIT_SQUARE_CORNERS: readonly Readonly<Point>[] = Object.freeze(
  [
    { x: 0, y: 0 },
    { x: 1, y: 0 },
    { x: 1, y: 1 },
    { x: 0, y: 1 },
  ].map(corner => Object.freeze(corner)),
);
