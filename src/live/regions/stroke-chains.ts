import { deepEqual } from '../../base/equal';
import { getOrMake } from '../../base/get-or-make';
import type { Segment } from '../../core/geometry/types';
import type { PlanarEdge, PlanarMap } from '../../engines/geometry/planar-map/planar-types';
import type { EdgeStyle } from './region-records';

/** Connected edges that are drawn as one stroke. */
export interface StrokeChain {
  /** Its half-edges in order. */
  halves: number[];
  closed: boolean;
  style: EdgeStyle;
  /** The source of one of its edges. */
  owner: string | null;
}

const known = new WeakMap<readonly (EdgeStyle | null)[], readonly StrokeChain[]>();

/**
 * Joins stroked edges into the longest possible chains. At crossings, a chain continues along its own source
 * and as straight as possible, so that strokes look the same as on the original paths.
 */
export function strokeChains(map: PlanarMap, strokes: readonly (EdgeStyle | null)[]): readonly StrokeChain[] {
  return getOrMake(known, strokes, () => findChains(map, strokes));
}

function findChains(map: PlanarMap, strokes: readonly (EdgeStyle | null)[]): StrokeChain[] {
  const next = continuations(map, styleNumbers(strokes));
  const isUsed = new Uint8Array(map.edges.length);
  const chains: StrokeChain[] = [];
  for (const { id, owner } of map.edges) {
    const style = strokes[id];
    if (!style || isUsed[id]) continue;
    // Go back to the start of the chain, or once around if it is closed.
    let start = 2 * id + 1;
    while (next[start] >= 0 && next[start] !== 2 * id + 1) start = next[start];
    const closed = next[start] >= 0;
    const halves: number[] = [];
    for (let half = closed ? 2 * id : start ^ 1; half >= 0 && !isUsed[half >> 1]; half = next[half]) {
      isUsed[half >> 1] = 1;
      halves.push(half);
    }
    chains.push({ halves, closed, style, owner });
  }
  return chains;
}

/** Returns a number for each style. Equal styles have the same number; 0 means no stroke. */
function styleNumbers(strokes: readonly (EdgeStyle | null)[]): Int32Array {
  const numbers = new Map<EdgeStyle | null, number>([[null, 0]]);
  const distinct: EdgeStyle[] = [];
  return Int32Array.from(strokes, style => {
    let number = numbers.get(style);
    if (number === undefined) {
      const equal = distinct.findIndex(each => deepEqual(each, style));
      number = equal < 0 ? distinct.push(style!) : equal + 1;
      numbers.set(style, number);
    }
    return number;
  });
}

/** Returns the next half-edge in the chain for each half-edge, or -1. */
function continuations(map: PlanarMap, styles: Int32Array): Int32Array {
  const next = new Int32Array(2 * map.edges.length).fill(-1);
  const leaving: number[][] = map.vertices.map(() => []);
  for (const { id, a, b } of map.edges) {
    if (!styles[id]) continue;
    leaving[a].push(2 * id);
    leaving[b].push(2 * id + 1);
  }
  for (const halves of leaving) {
    if (halves.length < 2) continue;
    for (const { one, other } of sourcePairs(map, halves, styles) ?? pairsAt(map, halves, styles)) {
      if (next[one ^ 1] >= 0 || next[other ^ 1] >= 0) continue;
      next[one ^ 1] = other;
      next[other ^ 1] = one;
    }
  }
  return next;
}

interface EdgePair {
  one: number;
  other: number;
  /** Lower is better. */
  bend: number;
}

/**
 * Pairs the edges at a vertex by their source, which needs no angles. Returns null unless each source has
 * exactly two edges there, with the same style.
 */
function sourcePairs(
  { edges }: PlanarMap,
  halves: readonly number[],
  styles: Int32Array,
): Omit<EdgePair, 'bend'>[] | null {
  const pairs: Omit<EdgePair, 'bend'>[] = [];
  for (const one of halves) {
    let other = -1;
    for (const half of halves) {
      if (half === one || edges[half >> 1].owner !== edges[one >> 1].owner) continue;
      if (other >= 0 || styles[half >> 1] !== styles[one >> 1]) return null;
      other = half;
    }
    if (other < 0) return null;
    if (one < other) pairs.push({ one, other });
  }
  return pairs;
}

function pairsAt({ edges }: PlanarMap, halves: readonly number[], styles: Int32Array): EdgePair[] {
  const pairs: EdgePair[] = [];
  for (const [i, one] of halves.entries())
    for (const other of halves.slice(i + 1)) {
      if (styles[one >> 1] !== styles[other >> 1]) continue;
      const bend = halves.length > 2 ? bendBetween(edges, one, other) : 0;
      pairs.push({ one, other, bend });
    }
  return pairs.length > 1 ? pairs.sort((a, b) => a.bend - b.bend) : pairs;
}

/** Returns a value from -1 (straight on) to 1 (straight back), plus 3 if the edges have no common source. */
function bendBetween(edges: readonly PlanarEdge[], one: number, other: number): number {
  const [first, second] = [edges[one >> 1], edges[other >> 1]];
  const isOneSource = first.owners.some(owner => second.owners.includes(owner));
  const turn = Math.cos(leavingAngle(first.c, one) - leavingAngle(second.c, other));
  return turn + (isOneSource ? 0 : 3);
}

/** Returns the direction in which a half-edge leaves its vertex, in radians. */
function leavingAngle(c: Segment, half: number): number {
  const isBack = half & 1;
  const [x, y] = isBack ? [c[6], c[7]] : [c[0], c[1]];
  for (let k = 1; k < 4; k++) {
    const at = 2 * (isBack ? 3 - k : k);
    const [dx, dy] = [c[at] - x, c[at + 1] - y];
    if (Math.abs(dx) + Math.abs(dy) > 1e-9) return Math.atan2(dy, dx);
  }
  return 0;
}
