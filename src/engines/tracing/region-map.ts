import type { RasterImage } from '../../base/raster-image';

/** An area of the traced image. The record is kept even if the area has lost all of its pixels. */
export interface Region {
  /** Palette index, or a negative number for transparent areas. */
  label: number;
  area: number;
  x0: number;
  y0: number;
  x1: number;
  y1: number;
  /** The average color of the pixels. */
  r: number;
  g: number;
  b: number;
  /** Whether nothing is drawn in this area. */
  isVoid: boolean;
  hex: string;
}

/** An adjacent region and the length of the common border, in pixel edges. */
export interface Neighbour {
  region: number;
  edges: number;
}

/** The neighbors of each region, in the order in which they were found. */
export type Adjacency = Neighbour[][];

/** Updates the area, bounding box and color of all regions. */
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
  /** The index of each region in the current list, and the region whose list it was stored for. */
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

/** Returns the region on the other side of each border edge, sorted by the region on this side. */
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

/** Returns the distance of each pixel from the edge of its region. Pixels on the edge have 1. */
export function chamferDistance(region: Int32Array, width: number): Float32Array {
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
  spreadDistances(distances, region, width);
  for (let i = 0; i < distances.length; i++) distances[i] /= 3;
  return distances;
}

/**
 * Returns which pixels are in parts of their region where no pixel is more than `thickest` from the edge: 1 for
 * these, else 0. Corners of thicker parts don't count.
 */
export function thinParts(region: Int32Array, width: number, thickest: number): Uint8Array {
  const distances = chamferDistance(region, width);
  for (let i = 0; i < distances.length; i++) distances[i] = distances[i] > thickest + 0.01 ? 0 : 1e9;
  spreadDistances(distances, region, width);
  const isThin = new Uint8Array(region.length);
  for (let i = 0; i < distances.length; i++) if (distances[i] > 3 * (thickest + 2)) isThin[i] = 1;
  return isThin;
}

/** Adds up distances in thirds of a pixel, from the pixels where they are known to the rest of each region. */
function spreadDistances(distances: Float32Array, region: Int32Array, width: number): void {
  // The second pass visits the image in reverse.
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
}

/** Returns the maximum distance in each region. */
export function thicknesses(region: Int32Array, distances: Float32Array, count: number): Float32Array {
  const thickness = new Float32Array(count);
  for (let i = 0; i < region.length; i++)
    if (distances[i] > thickness[region[i]]) thickness[region[i]] = distances[i];
  return thickness;
}

/** Moves the pixels of each region to its target region. Returns whether anything has changed. */
export function resolveRegionMap(region: Int32Array, targets: readonly number[]): boolean {
  const ends = targets.map((_, start) => lastTarget(targets, start));
  if (ends.every((end, start) => end === start)) return false;
  for (let i = 0; i < region.length; i++) region[i] = ends[region[i]];
  return true;
}

/** Follows a chain of targets to its end. */
function lastTarget(targets: readonly number[], start: number): number {
  let end = start;
  for (let steps = 0; steps < targets.length && targets[end] !== end && targets[end] >= 0; steps++)
    end = targets[end];
  return end;
}
