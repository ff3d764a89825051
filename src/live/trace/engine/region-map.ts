import type { RasterImage } from '../../../base/raster-image';
import { oklabOf } from './oklab';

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

/** Neighbours of each region with the number of pixel edges shared, in the order in which they were met. */
export type Adjacency = Map<number, number>[];

/** Measures all regions anew. */
export function measureRegions(
  region: Int32Array,
  regions: readonly Region[],
  { data, width }: RasterImage,
): void {
  for (const each of regions)
    Object.assign(each, { area: 0, x0: width, y0: region.length / width, x1: 0, y1: 0, r: 0, g: 0, b: 0 });
  for (let i = 0, x = 0, y = 0; i < region.length; i++) {
    const own = regions[region[i]];
    own.area++;
    if (x < own.x0) own.x0 = x;
    if (x >= own.x1) own.x1 = x + 1;
    if (y < own.y0) own.y0 = y;
    if (y >= own.y1) own.y1 = y + 1;
    own.r += data[4 * i];
    own.g += data[4 * i + 1];
    own.b += data[4 * i + 2];
    if (++x === width) {
      x = 0;
      y++;
    }
  }
  for (const each of regions) {
    each.r /= each.area || 1;
    each.g /= each.area || 1;
    each.b /= each.area || 1;
  }
}

export function regionAdjacency(region: Int32Array, count: number, width: number): Adjacency {
  const tables: Adjacency = Array.from({ length: count }, () => new Map());
  const join = (a: number, b: number) => {
    if (a === b) return;
    tables[a].set(b, (tables[a].get(b) ?? 0) + 1);
    tables[b].set(a, (tables[b].get(a) ?? 0) + 1);
  };
  for (let i = 0, x = 0; i < region.length; i++, x = x + 1 === width ? 0 : x + 1) {
    if (x < width - 1) join(region[i], region[i + 1]);
    if (i + width < region.length) join(region[i], region[i + width]);
  }
  return tables;
}

/** How far each pixel is from the edge of its region; those at the edge have 1. */
export function edgeDistances(region: Int32Array, width: number): Float32Array {
  return distancesFrom(region, width, (i, x) => {
    const own = region[i];
    return (
      x === 0 ||
      x === width - 1 ||
      i < width ||
      i + width >= region.length ||
      region[i - 1] !== own ||
      region[i + 1] !== own ||
      region[i - width] !== own ||
      region[i + width] !== own
    );
  });
}

/** How far each pixel is, within its region, from the next one for which `isStart` holds; these have 1. */
export function distancesFrom(
  region: Int32Array,
  width: number,
  isStart: (pixel: number, x: number) => boolean,
): Float32Array {
  const distances = new Float32Array(region.length);
  for (let i = 0, x = 0; i < region.length; i++, x = x + 1 === width ? 0 : x + 1)
    distances[i] = isStart(i, x) ? 3 : 1e9;
  // The second pass sees the picture from its other end.
  for (const step of [1, -1])
    for (let n = 0, i = step > 0 ? 0 : region.length - 1; n < region.length; n++, i += step) {
      const x = i % width;
      const [hasBack, hasAhead] = step > 0 ? [x > 0, x < width - 1] : [x < width - 1, x > 0];
      let least = distances[i];
      const pass = (from: number, way: number) => {
        if (region[from] === region[i] && distances[from] + way < least) least = distances[from] + way;
      };
      if (hasBack) pass(i - step, 3);
      if (n >= width) {
        const above = i - step * width;
        pass(above, 3);
        if (hasBack) pass(above - step, 4);
        if (hasAhead) pass(above + step, 4);
      }
      distances[i] = least;
    }
  for (let i = 0; i < distances.length; i++) distances[i] /= 3;
  return distances;
}

/** The largest distance within each region. */
export function thicknesses(region: Int32Array, distances: Float32Array, count: number): Float32Array {
  const thickness = new Float32Array(count);
  for (let i = 0; i < region.length; i++)
    if (distances[i] > thickness[region[i]]) thickness[region[i]] = distances[i];
  return thickness;
}

/** Gives the thin bands of mixed colour along smooth edges to the side that they look more like. Whether there were any. */
export function dissolveFringes(
  region: Int32Array,
  regions: readonly Region[],
  width: number,
  scale: number,
): boolean {
  const most = Math.max(1, scale) + 0.01;
  const thickness = thicknesses(region, edgeDistances(region, width), regions.length);
  const tables = regionAdjacency(region, regions.length, width);
  const colors = regions.map(oklabOf);
  const targets = regions.map(({ label, area }, n) => {
    if (label < 0 || thickness[n] > most || !area) return n;
    const [first, second] = [...tables[n]]
      .filter(([other]) => regions[other].label >= 0 && thickness[other] > most)
      .sort((a, b) => b[1] - a[1]);
    if (!first) return n;
    const [color, from] = [colors[n], colors[first[0]]];
    const to = colors[second?.[0] ?? first[0]];
    const along = to.map((value, c) => value - from[c]);
    const length = along.reduce((sum, value) => sum + value * value, 0);
    const dot = along.reduce((sum, value, c) => sum + value * (color[c] - from[c]), 0);
    const m = length ? Math.min(1, Math.max(0, dot / length)) : 0;
    const off = Math.hypot(...color.map((value, c) => value - from[c] - m * along[c]));
    if (off > 0.045) return n;
    return m <= 0.5 || !second ? first[0] : second[0];
  });
  return moveRegions(region, targets);
}

/** Gives the pixels of each region to another one; whether anything changed. */
export function moveRegions(region: Int32Array, targets: readonly number[]): boolean {
  const ends = targets.map((_, start) => {
    let end = start;
    for (let steps = 0; steps < targets.length && targets[end] !== end && targets[end] >= 0; steps++)
      end = targets[end];
    return end;
  });
  if (ends.every((end, start) => end === start)) return false;
  for (let i = 0; i < region.length; i++) region[i] = ends[region[i]];
  return true;
}
