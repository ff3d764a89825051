import { makeAnchor } from '../../core/geometry/curves';
import type { Anchor, Point, Rect } from '../../core/geometry/types';
import type { GraphMark, Plot } from './graph-layout-types';

export const rectAnchors = ({ x, y, w, h }: Rect): Anchor[] => [
  makeAnchor(x, y),
  makeAnchor(x + w, y),
  makeAnchor(x + w, y + h),
  makeAnchor(x, y + h),
];

export const anchorsAt = (points: readonly Point[]): Anchor[] => points.map(({ x, y }) => makeAnchor(x, y));

export const lineFrom = (x1: number, y1: number, x2: number, y2: number): Anchor[] => [
  makeAnchor(x1, y1),
  makeAnchor(x2, y2),
];

/** Returns the indices below `count` in drawing order: reversed if the first is to be in front. */
export function emissionOrder(count: number, firstInFront: boolean): number[] {
  const order = Array.from({ length: count }, (_, i) => i);
  return firstInFront ? order.reverse() : order;
}

/** Returns a pie wedge, or a circle for a full turn. Angles are in radians, clockwise from 12 o'clock. */
export function wedgeAnchors(cx: number, cy: number, r: number, from: number, to: number): Anchor[] {
  const count = Math.max(1, Math.ceil((to - from) / (Math.PI / 2) - 1e-9));
  const step = (to - from) / count;
  const handle = (4 / 3) * Math.tan(step / 4) * r;
  const arc = Array.from({ length: count + 1 }, (_, k) => {
    const [sin, cos] = [Math.sin(from + k * step), Math.cos(from + k * step)];
    const [x, y] = [cx + r * sin, cy - r * cos];
    const [back, on] = [k ? handle : 0, k < count ? handle : 0];
    return makeAnchor(x, y, x - back * cos, y - back * sin, x + on * cos, y + on * sin);
  });
  if (to - from < 2 * Math.PI - 1e-9) return [makeAnchor(cx, cy), ...arc];
  const { ix, iy } = arc.pop()!;
  return [{ ...arc[0], ix, iy }, ...arc.slice(1)];
}

/** Returns the outline of a polyline with a width. Miters are limited to four times half the width. */
function lineRibbon(points: readonly Point[], width: number): Anchor[] {
  if (points.length < 2) return [];
  const normals = points.slice(1).map((end, i) => {
    const [dx, dy] = [end.x - points[i].x, end.y - points[i].y];
    const length = Math.hypot(dx, dy) || 1;
    return { x: -dy / length, y: dx / length };
  });
  const offsets = points.map((_, i) => {
    const before = normals[Math.max(0, i - 1)];
    const after = normals[Math.min(i, normals.length - 1)];
    const sum = { x: before.x + after.x, y: before.y + after.y };
    const length = Math.hypot(sum.x, sum.y) || 1;
    const along = { x: sum.x / length, y: sum.y / length };
    const reach = width / 2 / Math.max(0.25, along.x * after.x + along.y * after.y);
    return { x: along.x * reach, y: along.y * reach };
  });
  const side = (sign: number) =>
    points.map(({ x, y }, i) => makeAnchor(x + sign * offsets[i].x, y + sign * offsets[i].y));
  return [...side(1), ...side(-1).reverse()];
}

/** Adds the square marker of a data point. */
export function addMarker({ out, options }: Plot, series: number, category: number, { x, y }: Point): void {
  const size = options.markerSize;
  const rect = { x: x - size / 2, y: y - size / 2, w: size, h: size };
  out.marks.push({ series, category, anchors: rectAnchors(rect), closed: true, role: 'marker', rect });
}

/** Adds the line of a series as a stroke or, with `filledLines`, as a filled outline. */
export function addLine({ out, options }: Plot, series: number, points: readonly Point[]): void {
  if (!options.connectPoints || points.length < 2) return;
  const mark: Omit<GraphMark, 'anchors' | 'closed' | 'role'> = { series, category: -1 };
  if (options.filledLines)
    out.marks.push({ ...mark, anchors: lineRibbon(points, options.lineWidth), closed: true, role: 'fill' });
  else out.marks.push({ ...mark, anchors: anchorsAt(points), closed: false, role: 'line' });
}
