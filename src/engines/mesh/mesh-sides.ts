import { clamp } from '../../base/numbers';
import {
  cubicDerivative,
  cubicPoint,
  cubicSubsegment,
  insertAnchorAt,
  reverseAnchors,
  reverseSegment,
  segmentAt,
  segmentLength,
  signedArea,
  subpathBounds,
  withEvenHandles,
} from '../../core/geometry/curves';
import type { Anchor, Segment } from '../../core/geometry/types';
import type { EdgePoint } from './coons';

/** The four sides of a closed outline. Top and bottom go to the right, left and right go down. */
export interface MeshSides {
  top: Segment[];
  right: Segment[];
  bottom: Segment[];
  left: Segment[];
}

/**
 * Prepares a closed outline: makes it clockwise on screen, removes duplicate anchors at the seam and adds
 * anchors until there are at least four.
 */
export function prepareMeshOutline(anchors: readonly Anchor[]): Anchor[] {
  let outline = signedArea(anchors) < 0 ? reverseAnchors(anchors) : [...anchors];
  while (outline.length > 1) {
    const [first, last] = [outline[0], outline[outline.length - 1]];
    if (Math.hypot(first.x - last.x, first.y - last.y) > 1e-6) break;
    outline = [{ ...first, ix: last.ix, iy: last.iy }, ...outline.slice(1, -1)];
  }
  while (outline.length > 1 && outline.length < 4) {
    const sizes = outline.map((_, i) => {
      const [x0, y0, cx, cy, , , x1, y1] = segmentAt(outline, i);
      return Math.hypot(x1 - x0, y1 - y0) + Math.hypot(cx - x0, cy - y0);
    });
    outline = insertAnchorAt(outline, true, sizes.indexOf(Math.max(...sizes)), 0.5);
  }
  return outline;
}

/**
 * Splits the outline of a closed path into four sides, at the anchors that look most like the corners of a
 * sheet.
 */
export function meshSidesOfPath(anchors: readonly Anchor[]): MeshSides {
  const outline = prepareMeshOutline(anchors);
  return sidesBetween(outline, rotateToTopLeft(outline, meshCorners(outline)));
}

/** Splits a clockwise outline at four anchors. Their indexes start with the top left one. */
export function sidesBetween(outline: readonly Anchor[], corners: readonly number[]): MeshSides {
  const run = (from: number, to: number): Segment[] => {
    const count = (to - from + outline.length) % outline.length;
    // With even handles, colors are also distributed evenly along straight lines.
    return Array.from({ length: count }, (_, k) =>
      withEvenHandles(segmentAt(outline, (from + k) % outline.length)),
    );
  };
  return {
    top: run(corners[0], corners[1]),
    right: run(corners[1], corners[2]),
    bottom: reversedRun(run(corners[2], corners[3])),
    left: reversedRun(run(corners[3], corners[0])),
  };
}

/** Returns the grid size with a line at each anchor of the longer sides. */
export function meshGridSize({ top, right, bottom, left }: MeshSides): { rows: number; cols: number } {
  return { rows: Math.max(left.length, right.length), cols: Math.max(top.length, bottom.length) };
}

/** Returns the point on a side at `t` and the derivative there. All segments cover an equal range of `t`. */
export function sidePointAt(side: readonly Segment[], t: number): EdgePoint {
  const count = side.length;
  const i = clamp(Math.floor(t * count), 0, count - 1);
  const local = clamp(t * count - i, 0, 1);
  const { x, y } = cubicDerivative(side[i], local);
  return { p: cubicPoint(side[i], local), d: { x: x * count, y: y * count } };
}

/**
 * Splits a side into `n` cubic curves with equal ranges. The curves are exact within a segment and
 * approximate across several.
 */
export function divideSide(side: readonly Segment[], n: number): Segment[] {
  const m = side.length;
  return Array.from({ length: n }, (_, i) => {
    const [a, b] = [(i * m) / n, ((i + 1) * m) / n];
    const first = Math.min(m - 1, Math.floor(a + 1e-9));
    const last = Math.min(m - 1, Math.ceil(b - 1e-9) - 1);
    if (last <= first) return cubicSubsegment(side[first], clamp(a - first, 0, 1), clamp(b - first, 0, 1));
    const [from, to] = [sidePointAt(side, a / m), sidePointAt(side, b / m)];
    const reach = (b - a) / m / 3;
    return [
      from.p.x,
      from.p.y,
      from.p.x + from.d.x * reach,
      from.p.y + from.d.y * reach,
      to.p.x - to.d.x * reach,
      to.p.y - to.d.y * reach,
      to.p.x,
      to.p.y,
    ];
  });
}

function reversedRun(run: readonly Segment[]): Segment[] {
  return run.map(reverseSegment).reverse();
}

/**
 * Number of anchors that are considered as corners, by their sharpness and by their position on the outline.
 */
const SHARPEST = 12;
const EVENLY_PLACED = 8;

/**
 * Returns the four anchors that are the best corners, in path order. Prefers sharp convex corners and sides
 * with similar lengths.
 */
function meshCorners(outline: readonly Anchor[]): number[] {
  const count = outline.length;
  if (count <= 4) return outline.map((_, i) => i);
  const sharpness = outline.map((_, i) => cornerSharpness(outline, i));
  const places = [0];
  for (let i = 0; i < count; i++) places.push(places[i] + segmentLength(segmentAt(outline, i)));
  const perimeter = places[count] || 1;

  const bySharpness = [...outline.keys()].sort((a, b) => sharpness[b] - sharpness[a] || a - b);
  const candidates = new Set(bySharpness.slice(0, SHARPEST));
  for (let k = 0; k < EVENLY_PLACED; k++) {
    const at = (k * perimeter) / EVENLY_PLACED;
    candidates.add(places.findIndex(place => place >= at - 1e-9) % count);
  }

  const list = [...candidates].sort((a, b) => a - b);
  let best = list.slice(0, 4);
  let most = Number.NEGATIVE_INFINITY;
  for (let a = 0; a < list.length - 3; a++)
    for (let b = a + 1; b < list.length - 2; b++)
      for (let c = b + 1; c < list.length - 1; c++)
        for (let d = c + 1; d < list.length; d++) {
          const four = [list[a], list[b], list[c], list[d]];
          const [pa, pb, pc, pd] = four.map(i => places[i]);
          const shortest = Math.min(pb - pa, pc - pb, pd - pc, pa + perimeter - pd);
          const score = four.reduce((sum, i) => sum + sharpness[i], 0) + (8 * shortest) / perimeter;
          if (score <= most + 1e-9) continue;
          most = score;
          best = four;
        }
  return best;
}

/** Rotates the list of corners so that it starts with the one nearest to the top left. */
function rotateToTopLeft(outline: readonly Anchor[], corners: readonly number[]): number[] {
  const { x, y, w, h } = subpathBounds(outline, true)!;
  let first = 0;
  let least = Number.POSITIVE_INFINITY;
  corners.forEach((corner, i) => {
    const distance = (outline[corner].x - x) / (w || 1) + (outline[corner].y - y) / (h || 1);
    if (distance >= least - 1e-9) return;
    least = distance;
    first = i;
  });
  return [...corners.slice(first), ...corners.slice(0, first)];
}

/**
 * Returns how sharply a clockwise outline turns at an anchor: 0 for a straight line, 1 for a right angle.
 * Concave corners have 0.
 */
function cornerSharpness(outline: readonly Anchor[], index: number): number {
  const anchor = outline[index];
  const before = outline.at(index - 1)!;
  const after = outline[(index + 1) % outline.length];
  const { x, y } = anchor;
  const from = [
    [x - anchor.ix, y - anchor.iy],
    [x - before.ox, y - before.oy],
    [x - before.x, y - before.y],
  ].find(isDirection);
  const to = [
    [anchor.ox - x, anchor.oy - y],
    [after.ix - x, after.iy - y],
    [after.x - x, after.y - y],
  ].find(isDirection);
  if (!from || !to || from[0] * to[1] - from[1] * to[0] < 0) return 0;
  return 1 - (from[0] * to[0] + from[1] * to[1]) / (Math.hypot(...from) * Math.hypot(...to));
}

function isDirection(vector: readonly number[]): boolean {
  return Math.hypot(...vector) >= 1e-9;
}
