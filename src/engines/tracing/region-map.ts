import type { RasterImage } from '../../base/raster-image';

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
  const distances = new Float32Array(region.length);
  for (let i = 0, x = 0; i < region.length; i++, x = x + 1 === width ? 0 : x + 1) {
    const own = region[i];
    const isInner =
      x > 0 &&
      x < width - 1 &&
      region[i - 1] === own &&
      region[i + 1] === own &&
      region[i - width] === own &&
      region[i + width] === own;
    distances[i] = isInner ? 1e9 : 3;
  }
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
export function thicknesses(region: Int32Array, distances: Float32Array, count: number): Float32Array {
  const thickness = new Float32Array(count);
  for (let i = 0; i < region.length; i++)
    if (distances[i] > thickness[region[i]]) thickness[region[i]] = distances[i];
  return thickness;
}

/** Gives the pixels of each region to another one; whether anything changed. */
export function moveRegions(region: Int32Array, targets: readonly number[]): boolean {
  const ends = targets.map((_, start) => lastTarget(targets, start));
  if (ends.every((end, start) => end === start)) return false;
  for (let i = 0; i < region.length; i++) region[i] = ends[region[i]];
  return true;
}

/** Where a region ends up whose target has been given away, too. */
export function lastTarget(targets: readonly number[], start: number): number {
  let end = start;
  for (let steps = 0; steps < targets.length && targets[end] !== end && targets[end] >= 0; steps++)
    end = targets[end];
  return end;
}
