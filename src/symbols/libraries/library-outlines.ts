import { roundTo } from '../../base/numbers';

/** A filled or stroked path of a library symbol, on a grid of 64 by 64 units. */
export interface LibraryPart {
  /** SVG path data. */
  d: string;
  fill?: string;
  stroke?: string;
  width?: number;
  cap?: 'butt' | 'round' | 'square';
  join?: 'miter' | 'round' | 'bevel';
  rule?: 'evenodd';
}

export function filled(fill: string, d: string, rule?: 'evenodd'): LibraryPart {
  return { d, fill, ...(rule && { rule }) };
}

export function stroked(stroke: string, d: string, width = 4, more: Partial<LibraryPart> = {}): LibraryPart {
  return { d, stroke, width, cap: 'round', join: 'round', ...more };
}

/** The following functions return SVG path data. */
export function circle(cx: number, cy: number, r: number): string {
  const half = (dx: number) => `A${n(r)} ${n(r)} 0 0 1 ${n(cx + dx)} ${n(cy)}`;
  return `M${n(cx - r)} ${n(cy)}${half(r)}${half(-r)}Z`;
}

export function polygon(cx: number, cy: number, r: number, corners: number): string {
  return closed(Array.from({ length: corners }, (_, i) => around(cx, cy, r, i / corners)));
}

export function star(cx: number, cy: number, outer: number, inner: number, points: number): string {
  const corner = (_: unknown, i: number) => around(cx, cy, i % 2 ? inner : outer, i / (2 * points));
  return closed(Array.from({ length: 2 * points }, corner));
}

/** Lines that point away from a center. */
export function rays(cx: number, cy: number, from: number, to: number, count: number): string {
  const ray = (_: unknown, i: number) =>
    `M${around(cx, cy, from, i / count)}L${around(cx, cy, to, i / count)}`;
  return Array.from({ length: count }, ray).join('');
}

/** Circles around a center. */
export function ring(cx: number, cy: number, radius: number, r: number, count: number): string {
  const petal = (_: unknown, i: number) => {
    const [x, y] = around(cx, cy, radius, i / count)
      .split(' ')
      .map(Number);
    return circle(x, y, r);
  };
  return Array.from({ length: count }, petal).join('');
}

const n = (value: number) => roundTo(value, 2);

/** Returns a point on a circle. `turn` goes clockwise from the top, from 0 to 1. */
function around(cx: number, cy: number, r: number, turn: number): string {
  const angle = (turn - 0.25) * 2 * Math.PI;
  return `${n(cx + r * Math.cos(angle))} ${n(cy + r * Math.sin(angle))}`;
}

const closed = (points: readonly string[]) => `M${points.join('L')}Z`;
