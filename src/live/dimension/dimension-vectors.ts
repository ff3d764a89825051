import type { Point } from '../../core/geometry/types';
import type { DimensionNode } from './dimension-record';

export const add = (a: Point, b: Point, times = 1): Point => ({ x: a.x + b.x * times, y: a.y + b.y * times });
export const subtract = (a: Point, b: Point): Point => ({ x: a.x - b.x, y: a.y - b.y });
export const dot = (a: Point, b: Point): number => a.x * b.x + a.y * b.y;
export const middle = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });
export const distance = (a: Point, b: Point): number => Math.hypot(a.x - b.x, a.y - b.y);
/** Rotates a vector by 90° clockwise on screen. */
export const normalOf = ({ x, y }: Point): Point => ({ x: -y, y: x });
export const towards = (angle: number): Point => ({ x: Math.cos(angle), y: Math.sin(angle) });

/** Returns the unit vector, or `otherwise` for a vector without a length. */
export function unit(v: Point, otherwise: Point = { x: 1, y: 0 }): Point {
  const length = Math.hypot(v.x, v.y);
  return length > 1e-9 ? { x: v.x / length, y: v.y / length } : otherwise;
}

/** Normalizes an angle in radians to the range from −π (exclusive) to π. */
export function normalAngle(angle: number): number {
  const turn = 2 * Math.PI;
  const rest = ((angle % turn) + turn) % turn;
  return rest > Math.PI ? rest - turn : rest;
}

export const angleFrom = (center: Point, point: Point): number =>
  Math.atan2(point.y - center.y, point.x - center.x);

/** Returns the direction of the bisector of the smaller angle at a corner. */
export function bisector(corner: Point, a: Point, b: Point): number {
  const first = angleFrom(corner, a);
  return first + normalAngle(angleFrom(corner, b) - first) / 2;
}

/** Returns the direction in which a linear dimension measures. */
export function dimensionDirection(
  { orient, angle = 0 }: Pick<DimensionNode, 'orient' | 'angle'>,
  a: Point,
  b: Point,
): Point {
  if (orient === 'horizontal') return { x: 1, y: 0 };
  if (orient === 'vertical') return { x: 0, y: 1 };
  if (orient === 'rotated') return towards((-angle * Math.PI) / 180);
  return unit(subtract(b, a));
}
