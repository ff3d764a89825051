import type { RasterImage } from '../../base/raster-image';
import { cutArms } from './cut-arms';
import { oklabOf, type Rgb8 } from './oklab';
import {
  edgeDistances,
  lastTarget,
  moveRegions,
  type Neighbour,
  type Region,
  regionAdjacency,
  thicknesses,
} from './region-map';

/** Maximum width of a blurred edge in scans and photos, in pixels of the image. */
const WIDEST_EDGE = 4;

/**
 * Removes the thin bands of mixed colors along soft edges, by giving each pixel to the side with the more
 * similar color. Scans and enlarged images have several adjacent bands, most of which touch only one side.
 * Returns whether there were any.
 */
export function dissolveFringes(
  region: Int32Array,
  regions: Region[],
  image: RasterImage,
  scale: number,
  /** Returns the color of a region. */
  colorOf: (region: Region) => Rgb8 = region => region,
): boolean {
  const { width } = image;
  const widest = WIDEST_EDGE * Math.max(1, scale);
  const thickest = widest / 2 + 0.01;
  const distances = edgeDistances(region, width);
  const isSpur = (arm: Region, sides: readonly number[]) => {
    const around = sides.map(side => colorOf(regions[side]));
    return around.some((a, i) => around.slice(i + 1).some(b => isBetween(colorOf(arm), a, b)));
  };
  const thickness = thicknesses(region, distances, regions.length);
  const arms = cutArms(region, regions, image, { distances, thickness, thickest }, isSpur);
  const thicknessOf = (n: number) => thickness[n] ?? thickest;
  const isThin = regions.map(({ label, area }, n) => label >= 0 && area > 0 && thicknessOf(n) <= thickest);
  const colors = regions.map(colorOf);
  if (!isThin.includes(true)) return false;
  const borders = regionAdjacency(region, regions.length, width).map(table => longBorders(table, regions));
  /**
   * Follows adjacent bands that begin with `next`, seen from `start`, and returns the region at their end.
   */
  const sideBeyond = (start: number, next: number): number => {
    let at = next;
    // Anything wider than an edge is a gradient.
    for (let way = 0; isThin[at] && way < widest; way += thicknessOf(at)) {
      const further = borders[at].find(
        other => other.region !== start && isMixOf(colors[at], colors[start], colors[other.region]),
      );
      if (!further) break;
      at = further.region;
    }
    return at;
  };
  /** Returns the two sides of a band, the more similar one first. */
  const sidesOf = (n: number): [number, number] | null => {
    const sides = new Map<number, number>();
    for (const { region: next, edges } of borders[n]) {
      const side = sideBeyond(n, next);
      if (side === arms.get(n)) continue;
      sides.set(side, (sides.get(side) ?? 0) + edges);
    }
    const longestFirst = [...sides].sort((a, b) => b[1] - a[1]).map(([side]) => side);
    for (const [i, first] of longestFirst.entries())
      for (const second of longestFirst.length > 1 ? longestFirst.slice(i + 1) : longestFirst)
        if (isMixOf(colors[n], colors[first], colors[second]))
          return shareOf(colors[n], colors[first], colors[second]) <= 0.5 ? [first, second] : [second, first];
    return null;
  };
  /** Returns the solid regions around a band, including those behind an adjacent band. */
  const solidSidesOf = (n: number): number[] => {
    const around = borders[n].flatMap(({ region: next }) =>
      isThin[next] ? borders[next] : [{ region: next }],
    );
    return [...new Set(around.map(({ region }) => region))].filter(
      side => !isThin[side] && side !== arms.get(n),
    );
  };
  const nearer = regions.map((_, n) => n);
  const farther = new Map<number, number>();
  const several = new Map<number, number[]>();
  for (const n of nearer.keys()) {
    const sides = isThin[n] ? sidesOf(n) : null;
    if (isThin[n] && !sides) several.set(n, solidSidesOf(n));
    // Two similar bands would otherwise swap places.
    if (!sides || lastTarget(nearer, sides[0]) === n) continue;
    nearer[n] = sides[0];
    farther.set(n, sides[1]);
  }
  leaveMixedBands(several, region, regions, image, colors);
  for (const [n, sides] of several) nearer[n] = sides[0];
  for (const [arm, owner] of arms) if (nearer[arm] === arm) nearer[arm] = owner;
  const bands = region.slice();
  if (!moveRegions(region, nearer)) return false;
  const fartherEnd = nearer.map((side, n) => {
    const other = farther.get(n);
    return side === n || other === undefined ? n : lastTarget(nearer, other);
  });
  const fartherSide = (pixel: number) => {
    const band = bands[pixel];
    if (nearer[band] === band) return band;
    const sides = several.get(band);
    return sides ? mostAlike(colorAt(image, pixel), sides, colors) : fartherEnd[band];
  };
  giveFartherSides(region, image, colors, fartherSide, widest);
  return true;
}

/**
 * Keeps only those bands whose pixels are mixtures of two of the surrounding colors. This is needed because a
 * single palette color can represent all soft edges of a logo, and then isn't a mixture itself. Checks about
 * 60 pixels of each band.
 */
function leaveMixedBands(
  bands: Map<number, readonly number[]>,
  region: Int32Array,
  regions: readonly Region[],
  image: RasterImage,
  colors: readonly Rgb8[],
): void {
  if (!bands.size) return;
  const counts = new Map([...bands.keys()].map(n => [n, { met: 0, asked: 0, mixed: 0 }]));
  const isAsked = Uint8Array.from(regions, (_, n) => Number(bands.has(n)));
  for (let i = 0; i < region.length; i++) {
    if (!isAsked[region[i]]) continue;
    const count = counts.get(region[i])!;
    if (count.met++ % Math.ceil(regions[region[i]].area / 60)) continue;
    const color = colorAt(image, i);
    const sides = bands.get(region[i])!;
    count.asked++;
    if (sides.some((a, k) => sides.slice(k + 1).some(b => isMixOf(color, colors[a], colors[b]))))
      count.mixed++;
  }
  for (const [n, { asked, mixed }] of counts) if (mixed < 0.9 * asked) bands.delete(n);
}

function mostAlike(color: Rgb8, sides: readonly number[], colors: readonly Rgb8[]): number {
  const distance = (n: number) =>
    (color.r - colors[n].r) ** 2 + (color.g - colors[n].g) ** 2 + (color.b - colors[n].b) ** 2;
  return sides.reduce((best, side) => (distance(side) < distance(best) ? side : best));
}

const colorAt = ({ data }: RasterImage, i: number): Rgb8 => ({
  r: data[4 * i],
  g: data[4 * i + 1],
  b: data[4 * i + 2],
});

/**
 * Moves the border within a band to where the colors of its sides are mixed equally. Otherwise thin letters
 * would become bolder or lighter. The farther side only grows from its current pixels, as a band may continue
 * beside other regions.
 */
function giveFartherSides(
  region: Int32Array,
  image: RasterImage,
  colors: readonly Rgb8[],
  fartherSide: (pixel: number) => number,
  mostRounds: number,
): void {
  const { width } = image;
  let waiting: number[] = [];
  for (let i = 0; i < region.length; i++) {
    const side = fartherSide(i);
    if (side === region[i]) continue;
    if (shareOf(colorAt(image, i), colors[region[i]], colors[side]) > 0.5) waiting.push(i);
  }
  for (let round = 0; round < mostRounds && waiting.length; round++) {
    const isReached = (i: number) => {
      const side = fartherSide(i);
      const x = i % width;
      return (
        region[i - width] === side ||
        region[i + width] === side ||
        (x > 0 && region[i - 1] === side) ||
        (x < width - 1 && region[i + 1] === side)
      );
    };
    const reached = waiting.filter(isReached);
    if (!reached.length) return;
    for (const i of reached) region[i] = fartherSide(i);
    waiting = waiting.filter(i => region[i] !== fartherSide(i));
  }
}

/**
 * Returns the visible neighbors with a significant common border, longest first. Leaves out those that are
 * only touched by the end of a line.
 */
function longBorders(table: readonly Neighbour[], regions: readonly Region[]): Neighbour[] {
  const visible = table.filter(({ region }) => regions[region].label >= 0).sort((a, b) => b.edges - a.edges);
  return visible.filter(({ edges }) => edges * 8 >= visible[0].edges);
}

/** Returns the fraction of `to` in a mixture of two colors. */
function shareOf(color: Rgb8, from: Rgb8, to: Rgb8): number {
  const [r, g, b] = [to.r - from.r, to.g - from.g, to.b - from.b];
  const length = r * r + g * g + b * b;
  const dot = r * (color.r - from.r) + g * (color.g - from.g) + b * (color.b - from.b);
  return length ? Math.min(1, Math.max(0, dot / length)) : 0;
}

/** Returns whether a color looks like a mixture of two others, without being similar to either. */
function isBetween(color: Rgb8, from: Rgb8, to: Rgb8): boolean {
  const share = shareOf(color, from, to);
  return share > 0.1 && share < 0.9 && isMixOf(color, from, to);
}

/** Returns whether a color looks like a mixture of two others. Mixes 8-bit values, as antialiasing does. */
function isMixOf(color: Rgb8, from: Rgb8, to: Rgb8, tolerance = 0.045): boolean {
  const share = shareOf(color, from, to);
  const mixed = oklabOf({
    r: from.r + share * (to.r - from.r),
    g: from.g + share * (to.g - from.g),
    b: from.b + share * (to.b - from.b),
  });
  return Math.hypot(...oklabOf(color).map((value, c) => value - mixed[c])) <= tolerance;
}
