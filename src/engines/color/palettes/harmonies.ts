import { type Hsv, hexToHsv, hsvToHex } from '../../paint/color';

/**
 * A rule for colors that harmonize with a base color: other hues, or variations of saturation and brightness
 * followed by the hues in `extra`.
 */
export interface HarmonyRule {
  id: string;
  label: string;
  /** Angles relative to the base color. 0 is the base color itself. */
  hues?: readonly number[];
  /** Returns pairs of saturation and brightness. The first one is the base color. */
  tones?(base: Hsv): readonly (readonly [s: number, v: number])[];
  extra?: readonly number[];
}

const hues = (id: string, label: string, ...offsets: number[]): HarmonyRule => ({ id, label, hues: offsets });

/** In menu order. */
export const HARMONY_RULES: readonly HarmonyRule[] = [
  hues('complementary', 'Complementary', 0, 180),
  hues('complementary-pair', 'Complementary Pairs', 0, 30, 180, 210),
  hues('split', 'Split Complementary', 0, 150, 210),
  hues('analogous', 'Analogous', -30, 0, 30),
  hues('analogous-wide', 'Analogous Wide', -60, -30, 0, 30, 60),
  hues('triad', 'Triad', 0, 120, 240),
  hues('tetrad', 'Tetrad (Rectangle)', 0, 60, 180, 240),
  hues('square', 'Square', 0, 90, 180, 270),
  hues('pentad', 'Pentad', 0, 72, 144, 216, 288),
  hues('accent', 'Analogous with Accent', -30, 0, 30, 180),
  {
    id: 'monochrome',
    label: 'Monochrome',
    tones: ({ s, v }) => [
      [s, v],
      [0.55 * s, v + 15],
      [s + 20, 0.7 * v],
      [0.3 * s, v + 30],
      [s, 0.45 * v],
    ],
  },
  {
    id: 'shades',
    label: 'Shades',
    tones: ({ s, v }) => [1, 0.8, 0.6, 0.4, 0.2].map(part => [s, part * v] as const),
  },
  {
    id: 'tints',
    label: 'Tints',
    tones: ({ s, v }) =>
      [1, 0.75, 0.5, 0.3, 0.12].map(part => [part * s, v + (100 - v) * (1 - part)] as const),
  },
  {
    id: 'contrast',
    label: 'High Contrast',
    tones: ({ s, v }) => [
      [s, v],
      [s, v > 50 ? 0.25 * v : v + 60],
    ],
    extra: [180],
  },
];

/** Returns a rule by id, or the first one for an unknown id. */
export function harmonyRule(id: string): HarmonyRule {
  return HARMONY_RULES.find(rule => rule.id === id) ?? HARMONY_RULES[0];
}

/** Returns the colors of a rule. The base color is at `baseIndex`. */
export function harmonyColors(base: string, ruleId: string): string[] {
  const rule = harmonyRule(ruleId);
  const { hues = [], tones, extra = [] } = rule;
  const hsv = hexToHsv(base);
  const turned = (offset: number) => hsvToHex(hsv.h + offset, hsv.s, hsv.v);
  const colors = [
    ...(tones?.(hsv).map(([s, v]) => hsvToHex(hsv.h, s, v)) ?? []),
    ...[...hues, ...extra].map(turned),
  ];
  // Conversions between color models can change the base color slightly, so it is restored.
  colors[baseIndex(rule)] = base.toLowerCase();
  return colors;
}

/** Returns the index of the base color among the colors of a rule. */
export function baseIndex({ hues = [0] }: HarmonyRule): number {
  return hues.indexOf(0);
}
