import { seededRandom } from '../../base/random';
import type { RasterImage } from '../../base/raster-image';
import { hexToRgb } from '../paint/color';
import { joinClusters, kMeansPlusPlus, nearestCenter } from './clusters';
import { colorDistance, luma709, oklabOf, type Rgb8, srgbToOklab } from './oklab';
import { fringes, reducePalette } from './reduce-palette';
import type { TraceOptions } from './trace-options';

/** Pixels with a lower alpha count as transparent. */
const TRACE_ALPHA_CUTOFF = 128;
const MOST_SAMPLES = 60_000;
/** Number of additional clusters during the search. */
const MORE_CLUSTERS = 8;

/** The palette index of each pixel, or −1 for transparent pixels. */
export interface QuantizedImage {
  labels: Int32Array;
  palette: Rgb8[];
}

type QuantizeOptions = Pick<TraceOptions, 'mode' | 'palette' | 'colors' | 'grays' | 'threshold'>;

/** Reduces an image to a few colors. Always returns the same result for the same image. */
export function quantizeColors(
  image: RasterImage,
  options: QuantizeOptions,
  swatches: readonly string[] | null = null,
): QuantizedImage {
  if (options.mode === 'bw') return blackAndWhite(image, options.threshold);
  if (options.mode === 'gray') return grayLevels(image, options.grays);
  return colors(image, options, options.palette === 'swatches' && swatches?.length ? swatches : null);
}

function blackAndWhite({ data, width, height }: RasterImage, threshold: number): QuantizedImage {
  const labels = new Int32Array(width * height).fill(-1);
  for (let i = 0, at = 0; i < labels.length; i++, at += 4)
    if (data[at + 3] >= TRACE_ALPHA_CUTOFF)
      labels[i] = luma709(data[at], data[at + 1], data[at + 2]) < threshold ? 0 : 1;
  return { labels, palette: [gray(0), gray(255)] };
}

/**
 * Maximum share of pixels between a darker and a lighter one. Levels above this only belong to soft edges,
 * while even thin lines have enough pixels that are the darkest or lightest around.
 */
const ONLY_SLOPES = 0.85;

const gray = (value: number): Rgb8 => ({ r: value, g: value, b: value });

function grayLevels({ data, width, height }: RasterImage, wanted: number): QuantizedImage {
  const labels = new Int32Array(width * height).fill(-1);
  const histogram = new Float64Array(256);
  for (let i = 0, at = 0; i < labels.length; i++, at += 4) {
    if (data[at + 3] < TRACE_ALPHA_CUTOFF) continue;
    labels[i] = Math.round(luma709(data[at], data[at + 1], data[at + 2]));
    histogram[labels[i]]++;
  }
  const present = [...histogram.keys()].filter(value => histogram[value]);
  const all = clusteredLevels(histogram, present, wanted);
  const slopes = slopeShares(leveled(labels, all), width, all.length);
  const levels = all.filter((_, level) => slopes[level] < ONLY_SLOPES);
  const levelOf = nearestLevels(levels);
  const palette = levels.map((mean, level) => {
    const own = present.filter(value => levelOf[value] === level);
    const total = own.reduce((sum, value) => sum + histogram[value], 0);
    const commonest = own.reduce(
      (best, value) => (histogram[value] > histogram[best] ? value : best),
      own[0],
    );
    return gray(own.length && histogram[commonest] * 10 >= total ? commonest : mean);
  });
  return { labels: leveled(labels, levels), palette };
}

/** Returns, for each level, the share of pixels between a darker and a lighter one, as on a soft edge. */
function slopeShares(labels: Int32Array, width: number, count: number): number[] {
  const all = new Int32Array(count);
  const slopes = new Int32Array(count);
  const isSlope = (i: number, step: number) =>
    (labels[i - step] - labels[i]) * (labels[i + step] - labels[i]) < 0;
  for (let i = 0, x = 0; i < labels.length; i++, x = x + 1 === width ? 0 : x + 1) {
    if (labels[i] < 0) continue;
    all[labels[i]]++;
    if ((x >= 2 && x < width - 2 && isSlope(i, 2)) || isSlope(i, 2 * width)) slopes[labels[i]]++;
  }
  return Array.from(all, (total, level) => slopes[level] / (total || 1));
}

/** Returns the nearest level for each pixel. */
function leveled(values: Int32Array, levels: readonly number[]): Int32Array {
  const levelOf = nearestLevels(levels);
  return values.map(value => (value < 0 ? value : levelOf[value]));
}

/** Returns the nearest level for each of the 256 values. */
function nearestLevels(levels: readonly number[]): Int32Array {
  let level = 0;
  return new Int32Array(256).map((_, value) => {
    while (
      level + 1 < levels.length &&
      Math.abs(levels[level + 1] - value) <= Math.abs(levels[level] - value)
    )
      level++;
    return level;
  });
}

function clusteredLevels(histogram: Float64Array, present: readonly number[], wanted: number): number[] {
  if (present.length <= wanted) return [...present];
  let levels = Array.from(
    { length: wanted },
    (_, t) => present[Math.round((t * (present.length - 1)) / (wanted - 1))],
  );
  for (let pass = 0; pass < 20; pass++) {
    const sums = new Float64Array(wanted);
    const counts = new Float64Array(wanted);
    let level = 0;
    for (const value of present) {
      while (level + 1 < wanted && Math.abs(levels[level + 1] - value) < Math.abs(levels[level] - value))
        level++;
      sums[level] += value * histogram[value];
      counts[level] += histogram[value];
    }
    const moved = levels.map((old, i) => (counts[i] ? sums[i] / counts[i] : old));
    if (moved.every((value, i) => Math.abs(value - levels[i]) < 0.01)) break;
    levels = moved.sort((a, b) => a - b);
  }
  return levels;
}

function colors(
  image: RasterImage,
  { palette, colors: wanted }: QuantizeOptions,
  swatches: readonly string[] | null,
): QuantizedImage {
  if (swatches) {
    const entries = swatches.map(hexToRgb);
    const centers = Float64Array.from(entries.flatMap(oklabOf));
    return { labels: labelByCenter(image, centers), palette: entries };
  }
  const random = seededRandom(24_301 + image.width * image.height);
  const samples = sampleOpaquePixels(image, random);
  const isAuto = palette === 'auto';
  // With few clusters, a random start can miss a color. Searching for more clusters and merging them avoids
  // this.
  const isJoined = palette === 'limited' && wanted <= MORE_CLUSTERS;
  const found = kMeansPlusPlus(samples, isAuto || isJoined ? wanted + MORE_CLUSTERS : wanted, {
    iterations: isJoined ? 7 : 14,
    random,
  });
  const clusters = isJoined ? joinClusters(found, wanted) : found;
  let centers = clusters.k ? clusters.centers : Float64Array.of(1, 0, 0);
  let labels = labelByCenter(image, centers);
  if (isAuto && clusters.k) {
    centers = reducePalette(clusters, labels, image.width).subarray(0, wanted * 3);
    labels = labelByCenter(image, centers);
  }
  return { labels, palette: clusterColors(image, labels, centers) };
}

/** Returns the OKLab colors of pixels from all parts of the image. */
function sampleOpaquePixels({ data, width, height }: RasterImage, random: () => number): Float64Array {
  const count = width * height;
  const step = Math.max(1, count / MOST_SAMPLES);
  const samples = new Float64Array(3 * Math.ceil(count / step) + 3);
  const lab = new Float64Array(3);
  let used = 0;
  for (let position = 0; position < count; position += step) {
    const at = 4 * Math.min(count - 1, Math.floor(position + random() * step));
    if (data[at + 3] < TRACE_ALPHA_CUTOFF) continue;
    samples.set(srgbToOklab(data[at], data[at + 1], data[at + 2], lab), used);
    used += 3;
  }
  return samples.subarray(0, used);
}

/** Returns the nearest center for each pixel. Colors in the same cell share the result. */
function labelByCenter({ data, width, height }: RasterImage, centers: Float64Array): Int32Array {
  const labels = new Int32Array(width * height).fill(-1);
  const known = new Int16Array(CELLS).fill(-1);
  const lab = new Float64Array(3);
  for (let i = 0, at = 0; i < labels.length; i++, at += 4) {
    if (data[at + 3] < TRACE_ALPHA_CUTOFF) continue;
    const r = data[at];
    const g = data[at + 1];
    const b = data[at + 2];
    const cell = cellOf(r, g, b);
    if (known[cell] < 0)
      known[cell] = nearestCenter(centers, srgbToOklab((r & 248) | 4, (g & 248) | 4, (b & 248) | 4, lab));
    labels[i] = known[cell];
  }
  return labels;
}

/**
 * Returns the most common color of each cluster, so that white paper stays white and a logo keeps its exact
 * red. If no color makes up a tenth of the cluster, as in photos, returns the average. Thin lines have the color
 * nearest to their center, since an average would include their soft edges.
 */
function clusterColors({ data, width }: RasterImage, labels: Int32Array, centers: Float64Array): Rgb8[] {
  const isThin = fringes(labels, width, centers.length / 3);
  const uses = Array.from({ length: centers.length / 3 }, () => new Map<number, number>());
  // Every few pixels are enough.
  const step = Math.ceil(labels.length / MOST_SAMPLES);
  for (let i = 0; i < labels.length; i += step) {
    const label = labels[i];
    if (label < 0) continue;
    const [r, g, b] = data.subarray(4 * i, 4 * i + 3);
    const color = (r << 16) | (g << 8) | b;
    uses[label].set(color, (uses[label].get(color) ?? 0) + 1);
  }
  return uses.map((each, label) => {
    const colors = [...each];
    const total = colors.reduce((sum, [, count]) => sum + count, 0);
    const [common, most] = colors.reduce((best, one) => (one[1] > best[1] ? one : best), [0, 0]);
    if (most * 10 >= total) return rgbOf(common);
    if (!isThin[label]) return averageOf(colors, total);
    const center = centers.subarray(3 * label, 3 * label + 3);
    const distances = colors.map(([color]) => colorDistance(oklabOf(rgbOf(color)), center));
    const least = distances.reduce((a, b) => Math.min(a, b));
    return rgbOf(colors[distances.indexOf(least)][0]);
  });
}

function averageOf(colors: readonly [color: number, count: number][], total: number): Rgb8 {
  const average = { r: 0, g: 0, b: 0 };
  for (const [color, count] of colors) {
    const { r, g, b } = rgbOf(color);
    average.r += (r * count) / total;
    average.g += (g * count) / total;
    average.b += (b * count) / total;
  }
  return average;
}

const rgbOf = (color: number): Rgb8 => ({ r: color >> 16, g: (color >> 8) & 255, b: color & 255 });

/** Colors that only differ in the last three bits of each channel are in the same cell. */
const CELLS = 32_768;

function cellOf(r: number, g: number, b: number): number {
  return ((r >> 3) << 10) | ((g >> 3) << 5) | (b >> 3);
}
