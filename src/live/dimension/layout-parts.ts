import type { Point } from '../../core/geometry/types';
import type { DimensionStyle, MeasuredPoints } from './dimension-record';
import { add, normalAngle, subtract, unit } from './dimension-vectors';
import { measureDimensionLabel } from './measure-label';

/** An arc. Angles are in radians, clockwise on screen. */
export interface Arc {
  cx: number;
  cy: number;
  r: number;
  a0: number;
  sweep: number;
}

/** An end of a dimension line, with the direction in which its arrow points. */
export interface LineEnd extends Point {
  ux: number;
  uy: number;
}

export interface DimensionLayout {
  /** In points, or in degrees for angles. */
  value: number;
  text: string;
  segments: [Point, Point][];
  arcs: Arc[];
  ends: LineEnd[];
  label: Point & { angle: number; w: number; h: number };
  /** The line or arc along which the dimension is measured. */
  track: Point[];
  /** Points that result in the same layout when stored in the record. */
  effective: MeasuredPoints & { at: Point };
  /** The direction of a straight dimension line. */
  dir?: Point;
  /** The radius of an angle's arc. */
  radius?: number;
}

/**
 * Returns the extension line from a measured point to the dimension line, or none if there is no room for it.
 */
export function extensionLine(
  point: Point,
  foot: Point,
  { extension, extGap, extOvershoot }: DimensionStyle,
): [Point, Point][] {
  const way = subtract(foot, point);
  if (!extension || Math.hypot(way.x, way.y) <= extGap + 0.01) return [];
  const dir = unit(way);
  return [[add(point, dir, extGap), add(foot, dir, extOvershoot)]];
}

export const lineEnd = ({ x, y }: Point, dir: Point, sign: number): LineEnd => ({
  x,
  y,
  ux: dir.x * sign,
  uy: dir.y * sign,
});

/** Returns whether the arrows are drawn outside, because the line is too short. */
export function endsOutside(length: number, labelRoom: number, style: DimensionStyle): boolean {
  const needed = 2.4 * style.endSize + (style.labelPosition === 'center' ? 2 * labelRoom : 0);
  return (style.ends === 'arrow' || style.ends === 'open') && length < needed;
}

/** Returns the parts of a line from `a` to `b` that aren't covered by a label on it. */
export function brokenLine(
  a: number,
  b: number,
  label: number,
  room: number,
  { labelPosition }: DimensionStyle,
): [number, number][] {
  if (labelPosition !== 'center') return [[a, b]];
  const pieces: [number, number][] = [
    [a, Math.min(label - room, b)],
    [Math.max(label + room, a), b],
  ];
  return pieces.filter(([from, to]) => to - from > 1e-6);
}

export const labelGap = ({ fontSize, lineWidth }: DimensionStyle): number =>
  Math.max(1.5, 0.3 * fontSize) + lineWidth / 2;

export interface LabelBox {
  w: number;
  h: number;
  angle: number;
  /** Half the length that the label takes up along the line, and across it. */
  half: number;
  across: number;
}

/** Returns the size and the angle of a label at a line. */
export function labelBox(text: string, dir: Point, style: DimensionStyle): LabelBox {
  const { w, h } = measureDimensionLabel(text, style);
  if (style.labelOrientation !== 'horizontal')
    return { w, h, angle: readableAngle(dir), half: w / 2, across: h / 2 };
  const [x, y] = [Math.abs(dir.x), Math.abs(dir.y)];
  return { w, h, angle: 0, half: (x * w + y * h) / 2, across: (y * w + x * h) / 2 };
}

/** Returns the angle at which text along a line isn't upside down. */
function readableAngle(direction: Point): number {
  const angle = normalAngle(Math.atan2(direction.y, direction.x));
  if (angle > Math.PI / 2 - 1e-6) return angle - Math.PI;
  return angle < -Math.PI / 2 - 1e-6 ? angle + Math.PI : angle;
}
