import { colorMatcher, hexToHsv, hexToLab, hsvToHex, type Lab, labDistance } from '../../paint/color';
import { grayscaleColor } from './color-changes';
import { harmonyColors } from './harmonies';

/** A colour in lower case and how often it occurs. */
export interface ColorCount {
  color: string;
  count: number;
}

/** What becomes of each colour, both in lower case. */
export type ColorMap = Map<string, string>;

/** Colours in groups that look alike, each told by the one that occurs most. */
export interface ColorClusters {
  centers: string[];
  /** The place among `centers` of each colour's group. */
  assign: Map<string, number>;
}

const MOST_ROUNDS = 20;
/** Colours of less saturation, in percent, pass for grey. */
const DULL = 15;

interface Sample {
  color: string;
  weight: number;
  lab: Lab;
}

/** Sorts colours into `k` groups as the eye does: weighted k-means in L*a*b*. The same colours give the same groups. */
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
    centers: centers.map((_, group) => (heaviest(members(group)) ?? samples[0]!).color),
    assign: new Map(samples.map(({ color }, i) => [color, groups[i]!])),
  };
}

/**
 * Brings the colours down to `k`: all of a group take the hue and saturation of one, and keep their brightness. Of a
 * grey or black one they take greys that look as bright: by its plain brightness, red would be all but white.
 */
export function reduceColorsMap(colors: readonly ColorCount[], k: number): ColorMap {
  const { centers, assign } = clusterColorsLab(colors, k);
  return mapColors(colors, color => {
    const center = centers[assign.get(color)!]!;
    const { h, s } = hexToHsv(center);
    const { v } = hexToHsv(s < DULL ? grayscaleColor(color) : color);
    return color === center ? color : hsvToHex(h, s, v);
  });
}

/**
 * Gives the colours those of a harmony whose base is the first of them that has a hue: from the black of outlines, all
 * would become grey. Brighter colours stay the brighter ones.
 */
export function harmonyRecolorMap(colors: readonly ColorCount[], ruleId: string): ColorMap {
  const { color: base } = colors.find(({ color }) => hexToHsv(color).s > 0) ?? colors[0] ?? {};
  if (!base) return new Map();
  const harmony = harmonyColors(base, ruleId);
  const { centers, assign } = clusterColorsLab(colors, harmony.length);
  const hue = (group: number) => hexToHsv(centers[group]!).h;
  const ranks = [...centers.keys()].sort((a, b) => hue(a) - hue(b));
  const baseBrightness = hexToHsv(base).v || 1;
  return mapColors(colors, color => {
    const { h, s, v } = hexToHsv(harmony[ranks.indexOf(assign.get(color)!)]!);
    return hsvToHex(h, s, (v * hexToHsv(color).v) / baseBrightness);
  });
}

/** Gives each colour the one of a palette that looks most like it. */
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

/** The heaviest colour, then always the one furthest from all before. */
function firstCenters(samples: readonly Sample[], k: number): Lab[] {
  const centers = [heaviest(samples)!.lab];
  while (centers.length < k) {
    const apart = ({ lab }: Sample) => Math.min(...centers.map(center => labDistance(lab, center)));
    centers.push(samples[indexOfLeast(samples, sample => -apart(sample))]!.lab);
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
