import type { RasterImage } from '../../base/raster-image';
import { labelComponents } from './merge-regions';
import { colorDistance, oklabOf, type Rgb8 } from './oklab';
import { type Region, regionAdjacency, thinParts } from './region-map';

/** Maximum width of a blurred edge in scans and photos, in pixels of the image. */
const WIDEST_EDGE = 4;
/** What the width of the widest edge counts in comparison with a difference of colors, which is up to 441. */
const STEPS_ACROSS = 25;
/** Number of pixels of each thin part whose colors are checked. */
const CHECKED = 12;

/**
 * Removes the bands of mixed colors along soft edges. A band is a thin region, or a thin part of a thicker
 * one, whose pixels are mixtures of the colors beside it. Thin regions that look like a larger one around them
 * are removed, too. The regions beside bands grow into them until they meet where their colors are mixed
 * equally. Returns whether there were any bands.
 */
export function dissolveBlendRegions(
  region: Int32Array,
  regions: readonly Region[],
  image: RasterImage,
  scale: number,
): boolean {
  const { width, height } = image;
  const widest = WIDEST_EDGE * Math.max(1, scale);
  const thin = thinParts(region, width, widest / 2);
  const parts = labelComponents(
    region.map((n, i) => 2 * n + thin[i]),
    width,
    height,
  );
  const part = parts.comp;
  const owners = Array.from(parts.label, label => regions[label >> 1]);
  const borders = regionAdjacency(part, parts.count, width);
  const sides = borders.map((table, n) => {
    if (!(parts.label[n] & 1) || owners[n].label < 0) return [];
    const others = table.filter(({ region: other }) => {
      const beside = owners[other];
      return beside !== owners[n] && beside.label >= 0 && !isFleckOf(beside, owners[n]);
    });
    // Leaves out regions that are only touched by the end of a line.
    others.sort((a, b) => b.edges - a.edges);
    return others.flatMap(other => (other.edges * 8 >= others[0].edges ? owners[other.region] : []));
  });
  const met = new Int32Array(parts.count);
  const mixed = new Int32Array(parts.count);
  for (let i = 0; i < part.length; i++) {
    const n = part[i];
    if (!sides[n].length || met[n]++ % Math.ceil(parts.area[n] / CHECKED)) continue;
    const color = colorAt(image, i);
    const isFleck = parts.area[n] === owners[n].area && sides[n][0].area > parts.area[n];
    mixed[n] += isAmong(color, sides[n]) || (isFleck && isLike(color, sides[n][0])) ? 1 : -1;
  }
  if (!mixed.some(count => count > 0)) return false;
  const isFringe = part.map(n => Number(mixed[n] > 0));
  growInto(isFringe, region, regions, image, widest);
  return true;
}

/**
 * Lets the regions beside bands grow into these, nearest and most similar pixels first. The distance counts,
 * or a third region that looks like the mixture would run along the whole edge.
 */
function growInto(
  isFringe: Int32Array,
  region: Int32Array,
  regions: readonly Region[],
  { data, width }: RasterImage,
  widest: number,
): void {
  /** Pairs of a pixel and the neighbor from which it is reached, by cost. */
  const waiting: number[][] = Array.from({ length: 1000 }, () => []);
  const steps = new Uint16Array(region.length);
  let least = 0;
  const reach = (pixel: number, from: number) => {
    // A region takes back its own bands only where it reaches them through those of others.
    if (!isFringe[pixel] || (region[pixel] === region[from] && !steps[from])) return;
    const { label, r, g, b } = regions[region[from]];
    if (label < 0) return;
    const difference = Math.hypot(data[4 * pixel] - r, data[4 * pixel + 1] - g, data[4 * pixel + 2] - b);
    const cost = Math.floor(difference + (STEPS_ACROSS * (steps[from] + 1)) / widest);
    waiting[Math.min(waiting.length - 1, Math.max(least, cost))].push(pixel, from);
  };
  const reachAround = (pixel: number) => {
    const x = pixel % width;
    if (x > 0) reach(pixel - 1, pixel);
    if (x < width - 1) reach(pixel + 1, pixel);
    if (pixel >= width) reach(pixel - width, pixel);
    if (pixel + width < region.length) reach(pixel + width, pixel);
  };
  for (let i = 0; i < region.length; i++) if (!isFringe[i]) reachAround(i);
  for (; least < waiting.length; least++)
    for (let k = 0; k < waiting[least].length; k += 2) {
      const [pixel, from] = [waiting[least][k], waiting[least][k + 1]];
      if (!isFringe[pixel]) continue;
      isFringe[pixel] = 0;
      region[pixel] = region[from];
      steps[pixel] = steps[from] + 1;
      reachAround(pixel);
    }
}

const colorAt = ({ data }: RasterImage, i: number): Rgb8 => ({
  r: data[4 * i],
  g: data[4 * i + 1],
  b: data[4 * i + 2],
});

/** Returns whether a region is only a fleck in a much larger one that looks like it, as grainy images have. */
const isFleckOf = (fleck: Region, region: Region) => fleck.area * 4 <= region.area && isLike(fleck, region);

const isLike = (a: Rgb8, b: Rgb8) => colorDistance(oklabOf(a), oklabOf(b)) <= 0.045;

const isAmong = (color: Rgb8, sides: readonly Rgb8[]): boolean =>
  sides.some((a, i) => sides.slice(i + 1).some(b => isBetween(color, a, b)));

/** Returns whether a color looks like a mixture of two others. Mixes 8-bit values, as antialiasing does. */
function isBetween(color: Rgb8, from: Rgb8, to: Rgb8): boolean {
  const [r, g, b] = [to.r - from.r, to.g - from.g, to.b - from.b];
  const length = r * r + g * g + b * b;
  const share = (r * (color.r - from.r) + g * (color.g - from.g) + b * (color.b - from.b)) / length;
  if (!(share > 0.05 && share < 0.95)) return false;
  return isLike(color, { r: from.r + share * r, g: from.g + share * g, b: from.b + share * b });
}
