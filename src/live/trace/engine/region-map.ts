import type { RasterImage } from '../../../base/raster-image';
import { oklabOf, type Rgb8 } from './oklab';

/** One area of the traced picture. One that has lost all its pixels keeps its record. */
export interface Region {
  /** Its palette entry, negative where the picture shows nothing. */
  label: number;
  area: number;
  x0: number;
  y0: number;
  x1: number;
  y1: number;
  /** The mean colour of its pixels. */
  r: number;
  g: number;
  b: number;
  /** Nothing is drawn there. */
  isVoid: boolean;
  hex: string;
}

/** A region that shares a border with another one, and how many edges of pixels long that is. */
export interface Neighbour {
  region: number;
  edges: number;
}

/** The neighbours of each region, in the order in which they were met. */
export type Adjacency = Neighbour[][];

/** Measures all regions anew. */
export function measureRegions(
  region: Int32Array,
  regions: readonly Region[],
  { data, width }: RasterImage,
): void {
  const height = region.length / width;
  const sums = new Float64Array(4 * regions.length);
  const boxes = new Int32Array(4 * regions.length);
  for (let n = 0; n < boxes.length; n += 4) {
    boxes[n] = width;
    boxes[n + 1] = height;
  }
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i++) {
      const n = 4 * region[i];
      sums[n]++;
      sums[n + 1] += data[4 * i];
      sums[n + 2] += data[4 * i + 1];
      sums[n + 3] += data[4 * i + 2];
      if (x < boxes[n]) boxes[n] = x;
      if (y < boxes[n + 1]) boxes[n + 1] = y;
      if (x >= boxes[n + 2]) boxes[n + 2] = x + 1;
      boxes[n + 3] = y + 1;
    }
  for (const [i, each] of regions.entries()) {
    const [area, r, g, b] = sums.subarray(4 * i, 4 * i + 4);
    const [x0, y0, x1, y1] = boxes.subarray(4 * i, 4 * i + 4);
    const count = area || 1;
    Object.assign(each, { area, x0, y0, x1, y1, r: r / count, g: g / count, b: b / count });
  }
}

export function regionAdjacency(region: Int32Array, count: number, width: number): Adjacency {
  const tables: Adjacency = Array.from({ length: count }, () => []);
  const others = neighbourPixels(region, count, width);
  /** Where each region stands in the list that is being made, and for which list that was noted. */
  const places = new Int32Array(count);
  const notedFor = new Int32Array(count).fill(-1);
  for (let n = 0, i = 0; n < count; n++)
    for (const table = tables[n]; i < others.ends[n]; i++) {
      const other = others.regions[i];
      if (notedFor[other] === n) table[places[other]].edges++;
      else {
        notedFor[other] = n;
        places[other] = table.push({ region: other, edges: 1 }) - 1;
      }
    }
  return tables;
}

/** The region beyond each edge of a pixel where another one begins, sorted by the region on this side. */
function neighbourPixels(
  region: Int32Array,
  count: number,
  width: number,
): { regions: Int32Array; ends: Int32Array } {
  const eachEdge = (visit: (a: number, b: number) => void) => {
    for (let i = 0, x = 0; i < region.length; i++, x = x + 1 === width ? 0 : x + 1) {
      const own = region[i];
      if (x < width - 1 && region[i + 1] !== own) visit(own, region[i + 1]);
      if (i + width < region.length && region[i + width] !== own) visit(own, region[i + width]);
    }
  };
  const ends = new Int32Array(count);
  eachEdge((a, b) => {
    ends[a]++;
    ends[b]++;
  });
  let total = 0;
  for (let n = 0; n < count; n++) {
    const own = ends[n];
    ends[n] = total;
    total += own;
  }
  const regions = new Int32Array(total);
  eachEdge((a, b) => {
    regions[ends[a]++] = b;
    regions[ends[b]++] = a;
  });
  return { regions, ends };
}

/** How far each pixel is from the edge of its region; those at the edge have 1. */
export function edgeDistances(region: Int32Array, width: number): Float32Array {
  const isEdge = new Uint8Array(region.length);
  for (let i = 0, x = 0; i < region.length; i++, x = x + 1 === width ? 0 : x + 1) {
    const own = region[i];
    const isInner =
      x > 0 &&
      x < width - 1 &&
      region[i - 1] === own &&
      region[i + 1] === own &&
      region[i - width] === own &&
      region[i + width] === own;
    if (!isInner) isEdge[i] = 1;
  }
  return distancesFrom(region, width, isEdge);
}

/** How far each pixel is, within its region, from the next one that `starts` marks; these have 1. */
export function distancesFrom(region: Int32Array, width: number, starts: Uint8Array): Float32Array {
  const distances = new Float32Array(region.length);
  for (let i = 0; i < distances.length; i++) distances[i] = starts[i] ? 3 : 1e9;
  // The second pass sees the picture from its other end.
  for (const step of [1, -1]) {
    const row = step * width;
    let i = step > 0 ? 0 : region.length - 1;
    for (let n = 0, x = 0; n < region.length; n++, i += step, x = x + 1 === width ? 0 : x + 1) {
      let least = distances[i];
      if (least <= 3) continue;
      const own = region[i];
      if (x > 0 && region[i - step] === own) least = Math.min(least, distances[i - step] + 3);
      if (n >= width) {
        const above = i - row;
        if (region[above] === own) least = Math.min(least, distances[above] + 3);
        if (x > 0 && region[above - step] === own) least = Math.min(least, distances[above - step] + 4);
        if (x < width - 1 && region[above + step] === own)
          least = Math.min(least, distances[above + step] + 4);
      }
      distances[i] = least;
    }
  }
  for (let i = 0; i < distances.length; i++) distances[i] /= 3;
  return distances;
}

/** The largest distance within each region. */
function thicknesses(region: Int32Array, distances: Float32Array, count: number): Float32Array {
  const thickness = new Float32Array(count);
  for (let i = 0; i < region.length; i++)
    if (distances[i] > thickness[region[i]]) thickness[region[i]] = distances[i];
  return thickness;
}

/**
 * Gives the thin bands of mixed colour along smooth edges to the side that they look more like. Whether there were any.
 * Enlarged pictures have several bands beside each other, of which most touch one side only.
 */
export function dissolveFringes(
  region: Int32Array,
  regions: readonly Region[],
  width: number,
  scale: number,
  /** What each region looks like. */
  colors: readonly Rgb8[] = regions,
): boolean {
  const most = Math.max(1, scale) + 0.01;
  const thickness = thicknesses(region, edgeDistances(region, width), regions.length);
  const isThin = regions.map(({ label, area }, n) => label >= 0 && area > 0 && thickness[n] <= most);
  if (!isThin.includes(true)) return false;
  const borders = regionAdjacency(region, regions.length, width).map(table => longBorders(table, regions));
  /** Where the bands end that begin with `next`, seen from `start`. */
  const sideBeyond = (start: number, next: number): number => {
    let at = next;
    // Two pixels of the picture are the widest smooth edge; beyond them it is a soft shade.
    for (let way = 0; isThin[at] && way < 2 * most; way += thickness[at]) {
      const further = borders[at].find(
        other => other.region !== start && isMixOf(colors[at], colors[start], colors[other.region]),
      );
      if (!further) break;
      at = further.region;
    }
    return at;
  };
  const nearerSide = (n: number): number => {
    const sides = new Map<number, number>();
    for (const { region: next, edges } of borders[n]) {
      const side = sideBeyond(n, next);
      sides.set(side, (sides.get(side) ?? 0) + edges);
    }
    const longestFirst = [...sides].sort((a, b) => b[1] - a[1]).map(([side]) => side);
    for (const [i, first] of longestFirst.entries())
      for (const second of longestFirst.length > 1 ? longestFirst.slice(i + 1) : longestFirst)
        if (isMixOf(colors[n], colors[first], colors[second]))
          return shareOf(colors[n], colors[first], colors[second]) <= 0.5 ? first : second;
    return n;
  };
  const targets = regions.map((_, n) => n);
  for (const n of targets.keys()) {
    const side = isThin[n] ? nearerSide(n) : n;
    // Two bands that look alike would change places.
    if (lastTarget(targets, side) !== n) targets[n] = side;
  }
  return moveRegions(region, targets);
}

/** The visible neighbours along a good part of a region, longest border first: a line may touch others with its ends. */
function longBorders(table: readonly Neighbour[], regions: readonly Region[]): Neighbour[] {
  const visible = table.filter(({ region }) => regions[region].label >= 0).sort((a, b) => b.edges - a.edges);
  return visible.filter(({ edges }) => edges * 8 >= visible[0].edges);
}

/** How much of `to` a colour has that is mixed of two. */
function shareOf(color: Rgb8, from: Rgb8, to: Rgb8): number {
  const [r, g, b] = [to.r - from.r, to.g - from.g, to.b - from.b];
  const length = r * r + g * g + b * b;
  const dot = r * (color.r - from.r) + g * (color.g - from.g) + b * (color.b - from.b);
  return length ? Math.min(1, Math.max(0, dot / length)) : 0;
}

/** Whether a colour looks like two others mixed as programs do that smooth edges: by their 8-bit values. */
function isMixOf(color: Rgb8, from: Rgb8, to: Rgb8): boolean {
  const share = shareOf(color, from, to);
  const mixed = oklabOf({
    r: from.r + share * (to.r - from.r),
    g: from.g + share * (to.g - from.g),
    b: from.b + share * (to.b - from.b),
  });
  return Math.hypot(...oklabOf(color).map((value, c) => value - mixed[c])) <= 0.045;
}

/** Gives the pixels of each region to another one; whether anything changed. */
export function moveRegions(region: Int32Array, targets: readonly number[]): boolean {
  const ends = targets.map((_, start) => lastTarget(targets, start));
  if (ends.every((end, start) => end === start)) return false;
  for (let i = 0; i < region.length; i++) region[i] = ends[region[i]];
  return true;
}

function lastTarget(targets: readonly number[], start: number): number {
  let end = start;
  for (let steps = 0; steps < targets.length && targets[end] !== end && targets[end] >= 0; steps++)
    end = targets[end];
  return end;
}
