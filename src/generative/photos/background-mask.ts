import { clamp } from '../../base/numbers';
import { seededRandom } from '../../base/random';
import type { RasterImage } from '../../base/raster-image';
import { kMeansPlusPlus, nearestCenter } from '../../engines/tracing/clusters';
import { srgbToOklab } from '../../engines/tracing/oklab';

export interface BackgroundOptions {
  /** How much a color may differ from the border colors and still count as background, from 1 to 100. */
  tolerance: number;
  /** Whether to remove background areas that the subject encloses, too. */
  enclosed: boolean;
}

/**
 * Separates the subject from the background, which is connected to the picture's edges. Returns one byte for
 * each pixel: 1 for the subject, 0 for the background.
 */
export function backgroundMask(
  pixels: RasterImage,
  { tolerance = 30, enclosed = true }: Partial<BackgroundOptions> = {},
): Uint8Array {
  const { width, height } = pixels;
  const count = width * height;
  const isLike = backgroundLike(pixels, 0.02 + 0.003 * clamp(tolerance, 1, 100));
  const mask = new Uint8Array(count).fill(1);
  const remove = (at: number): boolean => {
    if (!mask[at] || !isLike[at]) return false;
    mask[at] = 0;
    return true;
  };
  const area = new Int32Array(count);
  for (let x = 0; x < width; x++)
    for (const at of [x, count - width + x]) collectArea(at, width, area, remove);
  for (let at = 0; at < count; at += width)
    for (const each of [at, at + width - 1]) collectArea(each, width, area, remove);
  if (enclosed) clearAreas(mask, width, Math.max(24, 0.002 * count), 'large', at => isLike[at] === 1);
  // Removes isolated specks.
  clearAreas(mask, width, Math.max(6, 0.0005 * count), 'small');
  return mask;
}

/** The OKLab distance from which two colors belong to different things, not to one in different light. */
const CONTRAST = 0.25;

/** Returns the most common colors along the picture's border, as OKLab values. */
export function borderColors({ width, height, data }: RasterImage): Float64Array[] {
  const most = 3;
  const samples: number[] = [];
  const lab = new Float64Array(3);
  const take = (x: number, y: number): void => {
    const i = 4 * (y * width + x);
    if (data[i + 3] >= 128) samples.push(...srgbToOklab(data[i], data[i + 1], data[i + 2], lab));
  };
  /** The sample index at which each side ends. */
  const ends = [0];
  for (const y of [0, height - 1]) {
    for (let x = 0; x < width; x++) take(x, y);
    ends.push(samples.length / 3);
  }
  for (const x of [0, width - 1]) {
    for (let y = 1; y < height - 1; y++) take(x, y);
    ends.push(samples.length / 3);
  }
  const count = samples.length / 3;
  const colors = Float64Array.from(samples);
  const { centers, counts, k } = kMeansPlusPlus(colors, Math.min(most, count), { random: seededRandom(7) });
  const found = Array.from({ length: k }, (_, i) => centers.slice(3 * i, 3 * i + 3));
  const owners = Array.from({ length: count }, (_, i) => nearestCenter(centers, colors, 3 * i));
  const isCommon = (i: number) => counts[i] >= 0.12 * count;
  const isUnlike = (i: number, j: number) =>
    Math.hypot(...found[i].map((value, c) => value - found[j][c])) > CONTRAST;
  // A color that is on only one side, between two very different ones, belongs to a subject that the picture
  // cuts off, such as the shoulders in a portrait.
  const isCutOff = (i: number) =>
    ends.slice(1).some((end, side) => {
      const along = owners.slice(ends[side], end);
      const isGround = (j: number | undefined) => j !== undefined && j !== i && isCommon(j) && isUnlike(i, j);
      if (!isGround(along[0]) || !isGround(along.at(-1))) return false;
      return along.filter(owner => owner === i).length > 0.95 * counts[i];
    });
  return found.filter((_, i) => isCommon(i) && !isCutOff(i));
}

function backgroundLike(pixels: RasterImage, radius: number): Uint8Array {
  const { data } = pixels;
  const colors = borderColors(pixels);
  const isLike = new Uint8Array(data.length / 4);
  const lab = new Float64Array(3);
  for (let i = 0; i < isLike.length; i++) {
    if (data[4 * i + 3] < 16) isLike[i] = 1;
    else {
      srgbToOklab(data[4 * i], data[4 * i + 1], data[4 * i + 2], lab);
      for (const [l, a, b] of colors)
        if ((lab[0] - l) ** 2 + (lab[1] - a) ** 2 + (lab[2] - b) ** 2 <= radius * radius) isLike[i] = 1;
    }
  }
  return isLike;
}

/** Clears connected areas of at least `size` pixels, or smaller ones. `belongs` limits which pixels count. */
function clearAreas(
  mask: Uint8Array,
  width: number,
  size: number,
  which: 'large' | 'small',
  belongs: (at: number) => boolean = () => true,
): void {
  const seen = new Uint8Array(mask.length);
  const take = (at: number): boolean => {
    if (seen[at] || !mask[at] || !belongs(at)) return false;
    seen[at] = 1;
    return true;
  };
  const area = new Int32Array(mask.length);
  for (let start = 0; start < mask.length; start++) {
    const count = collectArea(start, width, area, take);
    if (count && count >= size === (which === 'large')) for (let k = 0; k < count; k++) mask[area[k]] = 0;
  }
}

/**
 * Writes the indexes of the pixels that are connected to `start` to `area`, and returns their number. `take`
 * returns whether a pixel belongs to the area, and must do so only once.
 */
function collectArea(start: number, width: number, area: Int32Array, take: (at: number) => boolean): number {
  let count = 0;
  const add = (at: number): void => {
    if (take(at)) area[count++] = at;
  };
  add(start);
  for (let next = 0; next < count; next++) {
    const at = area[next];
    const x = at % width;
    if (x > 0) add(at - 1);
    if (x < width - 1) add(at + 1);
    if (at >= width) add(at - width);
    if (at < area.length - width) add(at + width);
  }
  return count;
}
