import { colorMatcher, hexToHsv, hexToLab, hsvToHex, type Lab, labDistance } from '../../paint/color';
import { grayscaleColor } from './color-changes';
import { harmonyColors } from './harmonies';

/** A lowercase color and its number of occurrences. */
export interface ColorCount {
  color: string;
  count: number;
}

/** Maps old colors to new ones. All are lowercase. */
export type ColorMap = Map<string, string>;

/** Groups of similar colors, each represented by its most frequent one. */
export interface ColorClusters {
  centers: string[];
  /** The index of each color's group in `centers`. */
  assign: Map<string, number>;
}

const MOST_ROUNDS = 20;
/** Colors with a lower saturation count as gray, in percent. */
const DULL = 15;

interface Sample {
  color: string;
  weight: number;
  lab: Lab;
}

/** Groups colors by visual similarity, using weighted k-means in Lab. Deterministic. */
export function clusterColorsLab(colors: readonly ColorCount[], k: number): ColorClusters {
  const samples = colors.map(
    ({ color, count }): Sample => ({
      color: color.toLowerCase(),
      weight: count || 1,
      lab: hexToLab(color),
    }),
  );
  if (!samples.length) return { centers: [], assign: new Map() };
  const centers = firstCenters(samples, Math.max(1, Math.min(k, samples.length)));
  let groups = samples.map(() => 0);
  for (let round = 0; round < MOST_ROUNDS; round++) {
    const nearest = samples.map(({ lab }) => indexOfLeast(centers, center => labDistance(lab, center)));
    const isSettled = round > 0 && nearest.every((group, i) => group === groups[i]);
    groups = nearest;
    centers.forEach((center, group) => {
      centers[group] = meanLab(samples.filter((_, i) => groups[i] === group)) ?? center;
    });
    if (isSettled) break;
  }
  const members = (group: number) => samples.filter((_, i) => groups[i] === group);
  return {
    centers: centers.map((_, group) => (heaviest(members(group)) ?? samples[0]).color),
    assign: new Map(samples.map(({ color }, i) => [color, groups[i]])),
  };
}

/**
 * Reduces colors to `k` hues. Each color gets the hue and saturation of its group and keeps its brightness.
 * In gray groups, colors become grays with the same perceived brightness, since HSB brightness would turn red
 * almost white.
 */
export function reduceColorsMap(colors: readonly ColorCount[], k: number): ColorMap {
  const { centers, assign } = clusterColorsLab(colors, k);
  return mapColors(colors, color => {
    const center = centers[assign.get(color)!];
    const { h, s } = hexToHsv(center);
    const { v } = hexToHsv(s < DULL ? grayscaleColor(color) : color);
    return color === center ? color : hsvToHex(h, s, v);
  });
}

/**
 * Maps colors to a harmony while keeping their relative brightness. The base is the first color with a hue,
 * since starting from black outlines would turn everything gray.
 */
export function harmonyRecolorMap(colors: readonly ColorCount[], ruleId: string): ColorMap {
  const { color: base } = colors.find(({ color }) => hexToHsv(color).s > 0) ?? colors[0] ?? {};
  if (!base) return new Map();
  const harmony = harmonyColors(base, ruleId);
  const { centers, assign } = clusterColorsLab(colors, harmony.length);
  const hue = (group: number) => hexToHsv(centers[group]).h;
  const ranks = [...centers.keys()].sort((a, b) => hue(a) - hue(b));
  const baseBrightness = hexToHsv(base).v || 1;
  return mapColors(colors, color => {
    const { h, s, v } = hexToHsv(harmony[ranks.indexOf(assign.get(color)!)]);
    return hsvToHex(h, s, (v * hexToHsv(color).v) / baseBrightness);
  });
}

/** Maps each color to the most similar one of a palette. */
export function nearestColorMap(colors: readonly ColorCount[], palette: readonly string[]): ColorMap {
  return mapColors(colors, colorMatcher(palette));
}

function mapColors(colors: readonly ColorCount[], change: (color: string) => string): ColorMap {
  return new Map(
    colors.map(({ color }) => {
      const key = color.toLowerCase();
      return [key, change(key)];
    }),
  );
}

/**
 * Returns the starting points of the groups: the most frequent color, followed by those farthest from all
 * previous ones.
 */
function firstCenters(samples: readonly Sample[], k: number): Lab[] {
  const centers = [heaviest(samples)!.lab];
  while (centers.length < k) {
    const apart = ({ lab }: Sample) => Math.min(...centers.map(center => labDistance(lab, center)));
    centers.push(samples[indexOfLeast(samples, sample => -apart(sample))].lab);
  }
  return centers;
}

function heaviest(samples: readonly Sample[]): Sample | undefined {
  return samples[indexOfLeast(samples, ({ weight }) => -weight)];
}

function indexOfLeast<T>(items: readonly T[], measure: (item: T) => number): number {
  let [least, index] = [Infinity, 0];
  items.forEach((item, i) => {
    const value = measure(item);
    if (value < least) [least, index] = [value, i];
  });
  return index;
}

function meanLab(samples: readonly Sample[]): Lab | null {
  if (!samples.length) return null;
  const sum = { weight: 0, l: 0, a: 0, b: 0 };
  for (const { weight, lab } of samples) {
    sum.weight += weight;
    sum.l += lab.l * weight;
    sum.a += lab.a * weight;
    sum.b += lab.b * weight;
  }
  return { l: sum.l / sum.weight, a: sum.a / sum.weight, b: sum.b / sum.weight };
}
