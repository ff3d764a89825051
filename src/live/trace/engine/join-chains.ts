/*
 * Smooths the places where open chains of border points meet, once on the pixel points and once on
 * the fitted curves. Both functions group chain ends by the number of their corner and look for
 * two that leave it in nearly opposite directions. The first changes nothing and answers new
 * positions; the second turns the handles within the given geometries.
 */
import type { BoundaryChains, Chain } from './boundary-chains';
import type { Geometry } from './geometry';

type Vector = readonly [number, number];

/** Two lines run straight through a junction when their directions there are this much opposite. */
const OPPOSITE = 0.85;

/**
 * Where three regions meet, one border often runs straight on; its corner of pixels would show as a dent. Answers better
 * places for such junctions by their number.
 */
export function relocateJunctions(
  { chains, stride, width, height }: BoundaryChains,
  scale: number,
): Map<number, Vector> {
  // The farthest a junction may move, in pixels.
  const most = Math.max(1, scale);
  const reach = Math.max(2, Math.round(2 * most));
  const ends = new Map<number, { near: number[]; direction: Vector }[]>();
  for (const { pts, closed, start, end } of chains) {
    if (closed) continue;
    // Points lie in pairs of numbers, so the end of a chain is walked backwards from its last
    // pair.
    for (const [corner, from, step] of [
      [start, 0, 2],
      [end, pts.length - 2, -2],
    ]) {
      // Corners are numbered row by row: with a stride of 11, corner 25 lies at x 3, y 2.
      const x = corner % stride;
      const y = Math.floor(corner / stride);
      // Junctions on the frame of the picture stay where they are.
      if (x === 0 || x === width || y === 0 || y === height) continue;
      const near: number[] = [];
      for (let i = 1; i <= Math.min(reach, pts.length / 2 - 1); i++)
        near.push(pts[from + i * step], pts[from + i * step + 1]);
      const [dx, dy] = [near.at(-2)! - x, near.at(-1)! - y];
      const length = Math.hypot(dx, dy) || 1;
      const list = ends.get(corner) ?? [];
      list.push({ near, direction: [dx / length, dy / length] });
      ends.set(corner, list);
    }
  }
  const places = new Map<number, Vector>();
  for (const [corner, list] of ends) {
    // Only pairs above the threshold count, which allows a bend of about 32 degrees; the
    // straightest one wins.
    let best = OPPOSITE;
    let through: number[] | undefined;
    for (const [i, a] of list.entries())
      for (const b of list.slice(i + 1)) {
        const opposite = -(a.direction[0] * b.direction[0] + a.direction[1] * b.direction[1]);
        if (opposite <= best) continue;
        best = opposite;
        through = [...a.near, ...b.near];
      }
    if (!through) continue;
    const x = corner % stride;
    const y = Math.floor(corner / stride);
    // The junction itself counts as one more point. At (10, 10) between (9, 10), (8, 10) and (11,
    // 9), (12, 9), the mean y is 48 / 5 = 9.6, so it moves up by 0.4.
    const mean = (offset: number, own: number) =>
      through!.reduce((sum, value, i) => (i % 2 === offset ? sum + value : sum), own) /
      (through!.length / 2 + 1);
    const [dx, dy] = [mean(0, x) - x, mean(1, y) - y];
    const shift = Math.hypot(dx, dy);
    const part = Math.min(1, most / shift);
    if (shift > 1e-6) places.set(corner, [x + dx * part, y + dy * part]);
  }
  return places;
}

/** Curves that meet at a junction in nearly opposite directions go over into each other smoothly. */
export function alignJunctionHandles(
  chains: readonly Chain[],
  geometries: readonly (Geometry | null)[],
  angle: number,
): void {
  const ends = new Map<number, HandleEnd[]>();
  for (const [i, { closed, start, end }] of chains.entries()) {
    const geometry = geometries[i];
    if (!geometry || closed) continue;
    for (const [corner, isStart] of [
      [start, true],
      [end, false],
    ] as const) {
      const handle = handleEnd(geometry, isStart);
      if (handle) ends.set(corner, [...(ends.get(corner) ?? []), handle]);
    }
  }
  // Unit directions that are exactly opposite have a dot product of −1. An angle of 30 allows up
  // to about −0.87.
  const limit = -Math.cos((angle * Math.PI) / 180);
  for (const list of ends.values()) {
    const pairs = list.flatMap((a, i) =>
      list.slice(i + 1).map(b => ({ a, b, dot: a.ux * b.ux + a.uy * b.uy })),
    );
    // A handle is turned once at most. As the straightest pairs come first, four ends can form two
    // crossing lines, and a third end left over keeps its direction.
    const joined = new Set<HandleEnd>();
    for (const { a, b, dot } of pairs.sort((one, other) => one.dot - other.dot)) {
      if (dot > limit || joined.has(a) || joined.has(b)) continue;
      joined.add(a).add(b);
      // The difference of two nearly opposite directions is their common line: (1, 0) and (−0.8,
      // 0.6) give about (0.95, −0.32) for the first and its reverse for the second.
      const [x, y] = [a.ux - b.ux, a.uy - b.uy];
      const length = Math.hypot(x, y);
      for (const [end, way] of [
        [a, 1],
        [b, -1],
      ] as const) {
        // Anchor and handle length are kept; only the direction changes.
        end.segment[end.at] = end.x + (way * end.length * x) / length;
        end.segment[end.at + 1] = end.y + (way * end.length * y) / length;
      }
    }
  }
}

/** The handle with which a curve begins or ends: its place in the segment, its anchor, direction and length. */
interface HandleEnd {
  /**
   * The geometry's own array, so that writing to it changes the curve.
   */
  segment: number[];
  at: number;
  x: number;
  y: number;
  ux: number;
  uy: number;
  length: number;
}

/**
 * Only segments of six numbers are curves; a straight one has no handle to turn. Neither has a
 * curve whose handle lies on its anchor, as that gives no direction.
 */
function handleEnd({ x0, y0, segs }: Geometry, isStart: boolean): HandleEnd | null {
  const segment = isStart ? segs[0] : segs.at(-1);
  if (segment?.length !== 6) return null;
  const at = isStart ? 0 : 2;
  const [x, y] = isStart ? [x0, y0] : segment.slice(4);
  const [dx, dy] = [segment[at] - x, segment[at + 1] - y];
  const length = Math.hypot(dx, dy);
  return length < 1e-6 ? null : { segment, at, x, y, ux: dx / length, uy: dy / length, length };
}
