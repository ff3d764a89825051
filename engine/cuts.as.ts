import { at, slopeAt } from './cubic.as';
import { Floats, Ints } from './growable.as';
import { piecePoints } from './segments.as';
import { vertexAt } from './vertices.as';

/** Records where pieces must be cut because others cross or touch them. */

/** The vertices at the ends of each piece. */
export const pieceFrom = new Ints(2048);
export const pieceTo = new Ints(2048);

/** The places where pieces are cut: piece, parameter on it, vertex. */
export const cutPiece = new Ints(2048);
export const cutAt = new Floats(2048);
export const cutVertex = new Ints(2048);

/** The distance from a curve within which a point counts as lying on it. */
export let near: f64 = 1e-7;
/** Below this share of `near`, the sign of a distance between two curves is unreliable. */
export const EXACT: f64 = 1e-3;

export function clearCuts(nearness: f64): void {
  near = nearness;
  cutPiece.n = 0;
  cutAt.n = 0;
  cutVertex.n = 0;
}

/** The maximum number of cuts. Outlines with more are scribbles, which would take minutes. */
export const MOST_CUTS = 3000000;

let mostCuts: i32 = MOST_CUTS;

export function limitCuts(most: i32): void {
  mostCuts = min(most, MOST_CUTS);
}

/** Whether the last run stopped because of too many crossings. Trying again is useless then. */
export function wasTooMuch(): bool {
  return cutPiece.n >= mostCuts;
}

/** Cuts a piece at a vertex, unless it ends there. */
export function cut(piece: i32, t: f64, vertex: i32): void {
  if (vertex == unchecked(pieceFrom.a[piece]) || vertex == unchecked(pieceTo.a[piece])) return;
  cutPiece.push(piece);
  cutAt.push(t);
  cutVertex.push(vertex);
}

let leastOfFirst: f64 = 0;
let mostOfFirst: f64 = 1;
let leastOfSecond: f64 = 0;
let mostOfSecond: f64 = 1;

/** Sets the parameter ranges in which the next crossing must lie. */
export function boundCross(first0: f64, first1: f64, second0: f64, second1: f64): void {
  leastOfFirst = min(first0, first1);
  mostOfFirst = max(first0, first1);
  leastOfSecond = min(second0, second1);
  mostOfSecond = max(second0, second1);
}

/**
 * Adds a crossing near these parameters, after a few steps toward the exact point. Returns false if the steps
 * leave the given ranges, perhaps toward another crossing. With `force`, uses the best point instead.
 */
export function cross(i: i32, k: i32, ti: f64, tk: f64, force: bool): bool {
  const p = piecePoints.a;
  const a = i << 3;
  const b = k << 3;
  const ax0 = unchecked(p[a]);
  const ay0 = unchecked(p[a + 1]);
  const ax1 = unchecked(p[a + 2]);
  const ay1 = unchecked(p[a + 3]);
  const ax2 = unchecked(p[a + 4]);
  const ay2 = unchecked(p[a + 5]);
  const ax3 = unchecked(p[a + 6]);
  const ay3 = unchecked(p[a + 7]);
  const bx0 = unchecked(p[b]);
  const by0 = unchecked(p[b + 1]);
  const bx1 = unchecked(p[b + 2]);
  const by1 = unchecked(p[b + 3]);
  const bx2 = unchecked(p[b + 4]);
  const by2 = unchecked(p[b + 5]);
  const bx3 = unchecked(p[b + 6]);
  const by3 = unchecked(p[b + 7]);
  let s = ti;
  let t = tk;
  let off = Infinity;
  for (let step = 0; step < 8; step++) {
    const dx = at(bx0, bx1, bx2, bx3, t) - at(ax0, ax1, ax2, ax3, s);
    const dy = at(by0, by1, by2, by3, t) - at(ay0, ay1, ay2, ay3, s);
    const gap = abs(dx) + abs(dy);
    if (!(gap < off)) break;
    off = gap;
    ti = s;
    tk = t;
    if (gap < near * 1e-6) break;
    const ux = slopeAt(ax0, ax1, ax2, ax3, s);
    const uy = slopeAt(ay0, ay1, ay2, ay3, s);
    const vx = slopeAt(bx0, bx1, bx2, bx3, t);
    const vy = slopeAt(by0, by1, by2, by3, t);
    const turn = ux * vy - uy * vx;
    if (turn == 0) break;
    s = min(max(s + (dx * vy - dy * vx) / turn, leastOfFirst), mostOfFirst);
    t = min(max(t + (dx * uy - dy * ux) / turn, leastOfSecond), mostOfSecond);
  }
  if (off > near * 0.01 && !force) return false;
  const vertex = vertexAt(at(ax0, ax1, ax2, ax3, ti), at(ay0, ay1, ay2, ay3, ti));
  cut(i, ti, vertex);
  cut(k, tk, vertex);
  return true;
}
