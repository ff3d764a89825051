import type { BoundaryChains, Chain } from './boundary-chains';
import type { Geometry } from './geometry';

type Vector = readonly [number, number];

/**
 * Two lines continue each other at a junction if the cosine between their directions is below the negative of
 * this.
 */
const OPPOSITE = 0.85;

/**
 * Returns better positions for junctions, by index. Where three regions meet, one border often continues in a
 * straight line, and a pixel corner on it would be visible as a dent.
 */
export function relocateJunctions(
  { chains, stride, width, height }: BoundaryChains,
  scale: number,
): Map<number, Vector> {
  const most = Math.max(1, scale);
  const reach = Math.max(2, Math.round(2 * most));
  const ends = new Map<number, ChainEnd[]>();
  for (const { pts, closed, start, end } of chains) {
    if (closed) continue;
    for (const isStart of [true, false]) {
      const corner = isStart ? start : end;
      const x = corner % stride;
      const y = Math.floor(corner / stride);
      if (x === 0 || x === width || y === 0 || y === height) continue;
      const list = ends.get(corner);
      const own = chainEnd(pts, isStart, reach);
      if (list) list.push(own);
      else ends.set(corner, [own]);
    }
  }
  const places = new Map<number, Vector>();
  for (const [corner, list] of ends) {
    const through = straightest(list);
    if (!through) continue;
    const [a, b] = through;
    const x = corner % stride;
    const y = Math.floor(corner / stride);
    const count = a.count + b.count + 1;
    const [dx, dy] = [(x + a.x + b.x) / count - x, (y + a.y + b.y) / count - y];
    const shift = Math.hypot(dx, dy);
    const part = Math.min(1, most / shift);
    if (shift > 1e-6) places.set(corner, [x + dx * part, y + dy * part]);
  }
  return places;
}

/** The first points of a border at a junction: their sum, their number, and the direction of the last one. */
interface ChainEnd {
  x: number;
  y: number;
  count: number;
  ux: number;
  uy: number;
}

function chainEnd(pts: readonly number[], isStart: boolean, reach: number): ChainEnd {
  const from = isStart ? 0 : pts.length - 2;
  const step = isStart ? 2 : -2;
  const count = Math.min(reach, pts.length / 2 - 1);
  let [x, y] = [0, 0];
  for (let i = 1; i <= count; i++) {
    x += pts[from + i * step];
    y += pts[from + i * step + 1];
  }
  const [dx, dy] = [pts[from + count * step] - pts[from], pts[from + count * step + 1] - pts[from + 1]];
  const length = Math.hypot(dx, dy) || 1;
  return { x, y, count, ux: dx / length, uy: dy / length };
}

/** Returns the two ends that form the straightest line, or null if none is straight enough. */
function straightest(ends: readonly ChainEnd[]): [ChainEnd, ChainEnd] | null {
  let best = OPPOSITE;
  let through: [ChainEnd, ChainEnd] | null = null;
  for (let i = 0; i < ends.length; i++)
    for (let j = i + 1; j < ends.length; j++) {
      const [a, b] = [ends[i], ends[j]];
      const opposite = -(a.ux * b.ux + a.uy * b.uy);
      if (opposite <= best) continue;
      best = opposite;
      through = [a, b];
    }
  return through;
}

/** Makes curves smooth at junctions where they meet in nearly opposite directions. */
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
  const limit = -Math.cos((angle * Math.PI) / 180);
  for (const list of ends.values()) {
    const pairs = list.flatMap((a, i) =>
      list.slice(i + 1).map(b => ({ a, b, dot: a.ux * b.ux + a.uy * b.uy })),
    );
    const joined = new Set<HandleEnd>();
    for (const { a, b, dot } of pairs.sort((one, other) => one.dot - other.dot)) {
      if (dot > limit || joined.has(a) || joined.has(b)) continue;
      joined.add(a).add(b);
      const [x, y] = [a.ux - b.ux, a.uy - b.uy];
      const length = Math.hypot(x, y);
      for (const [end, way] of [
        [a, 1],
        [b, -1],
      ] as const) {
        end.segment[end.at] = end.x + (way * end.length * x) / length;
        end.segment[end.at + 1] = end.y + (way * end.length * y) / length;
      }
    }
  }
}

/** The handle at the end of a curve: its index in the segment, its anchor, direction and length. */
interface HandleEnd {
  segment: number[];
  at: number;
  x: number;
  y: number;
  ux: number;
  uy: number;
  length: number;
}

function handleEnd({ x0, y0, segs }: Geometry, isStart: boolean): HandleEnd | null {
  const segment = isStart ? segs[0] : segs.at(-1);
  if (segment?.length !== 6) return null;
  const at = isStart ? 0 : 2;
  const [x, y] = isStart ? [x0, y0] : segment.slice(4);
  const [dx, dy] = [segment[at] - x, segment[at + 1] - y];
  const length = Math.hypot(dx, dy);
  return length < 1e-6 ? null : { segment, at, x, y, ux: dx / length, uy: dy / length, length };
}
