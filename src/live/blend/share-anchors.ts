import type { Point } from '../../core/geometry/types';

/** Places on each segment of the shorter outline that anchors of the longer one can come to, its start counted. */
export const PLACES = 8;

/** Sums this near to each other count as equal, so that the last digits of coordinates decide nothing. */
const EQUAL = 1e-7;

export interface SharedAnchors {
  /** The anchor of the longer outline that belongs to the first one of the shorter outline. */
  start: number;
  /**
   * Where the anchors of the longer outline come to, beginning with that one: whole numbers are anchors of the shorter
   * outline, what is between them is on its segments. They never decrease, and leave out no anchor.
   */
  places: number[];
}

/**
 * Shares out the anchors of an outline, in their order, among the places of one that has no more of them, so that the
 * squared distances come to the least sum. `places` has `PLACES` for each segment, the first of them its anchor, and then
 * the end of the last segment.
 */
export function shareAnchors(
  anchors: readonly Point[],
  places: readonly Point[],
  closed: boolean,
): SharedAnchors {
  const costs = anchors.map(({ x, y }) =>
    Float64Array.from(places, place => (place.x - x) ** 2 + (place.y - y) ** 2),
  );
  const least = costs.map(lowest);
  const starts = closed ? [...anchors.keys()] : [0];
  const sums = new Map<number, number>();
  let best = Number.POSITIVE_INFINITY;
  // The likeliest first: most of the others are then given up after a few anchors.
  for (const start of starts.toSorted((a, b) => costs[a][0] - costs[b][0])) {
    const sum = leastSum(turned(costs, start), turned(least, start), closed, best + EQUAL);
    sums.set(start, sum);
    best = Math.min(best, sum);
  }
  const start = starts.find(each => sums.get(each)! <= best + EQUAL) ?? 0;
  return { start, places: bestPlaces(turned(costs, start), closed) };
}

/** A list that begins with another entry and goes round. */
export function turned<T>(list: readonly T[], start: number): T[] {
  return [...list.slice(start), ...list.slice(0, start)];
}

/** The least sum with the first anchor at the first place; infinite as soon as it is beyond the limit for certain. */
function leastSum(
  costs: readonly Float64Array[],
  least: readonly number[],
  closed: boolean,
  limit: number,
): number {
  let sums = firstSums(costs[0]);
  // What the others come to at least, wherever they go.
  let rest = least.reduce((a, b) => a + b, -least[0]);
  for (let i = 1; i < costs.length; i++) {
    sums = nextSums(sums, costs[i]);
    rest -= least[i];
    if (lowest(sums) + rest > limit) return Number.POSITIVE_INFINITY;
  }
  return sums[endOf(sums, closed)];
}

function bestPlaces(costs: readonly Float64Array[], closed: boolean): number[] {
  let sums = firstSums(costs[0]);
  const ways = costs.slice(1).map(row => {
    const from = new Int32Array(row.length);
    sums = nextSums(sums, row, from);
    return from;
  });
  const places = [endOf(sums, closed)];
  for (const from of ways.toReversed()) places.push(from[places.at(-1)!]);
  return places.reverse().map(place => place / PLACES);
}

function firstSums(costs: Float64Array): Float64Array {
  const sums = new Float64Array(costs.length).fill(Number.POSITIVE_INFINITY);
  sums[0] = costs[0];
  return sums;
}

/** The least sums with one more anchor at each place; `from` learns where the anchor before it is then. */
function nextSums(before: Float64Array, costs: Float64Array, from?: Int32Array): Float64Array {
  const sums = new Float64Array(costs.length);
  sums[0] = before[0] + costs[0];
  for (let first = 0; first < costs.length - 1; first += PLACES) {
    // From a segment it goes on to the next anchor, and never past it.
    let best = first;
    for (let place = first + 1; place <= first + PLACES; place++) {
      if (before[place] < before[best] - EQUAL) best = place;
      sums[place] = before[best] + costs[place];
      if (from) from[place] = best;
    }
  }
  return sums;
}

/** Where the last anchor comes to: the end of an open outline, or the best place on the segment that closes one. */
function endOf(sums: Float64Array, closed: boolean): number {
  let end = sums.length - 1;
  if (closed)
    for (let k = 1; k <= PLACES; k++)
      if (sums[sums.length - 1 - k] < sums[end] - EQUAL) end = sums.length - 1 - k;
  return end;
}

function lowest(values: Float64Array): number {
  let least = values[0];
  for (let i = 1; i < values.length; i++) if (values[i] < least) least = values[i];
  return least;
}
