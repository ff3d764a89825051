import { clamp, isFiniteNumber } from '../../base/numbers';
import { declarePreferences, type Preferences } from '../../core/document/preferences';
import { harmonyColors } from '../../engines/color/palettes/harmonies';
import {
  COLOR_VARIATIONS,
  colorVariations,
  type VariationKind,
} from '../../engines/color/palettes/variations';
import { colorMatcher, isHexColor, normalizeHex } from '../../engines/paint/color';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    colorGuide: Partial<Omit<ColorGuideSettings, 'rule'>>;
    /** The harmony rule, which is also used to recolor artwork. */
    colorGuideRule: string;
  }
}

export interface ColorGuideSettings {
  base: string;
  /** The id of a harmony rule. */
  rule: string;
  variation: VariationKind;
  /** The number of variations on each side of a color. */
  steps: number;
  /** The strength of the variations, in percent. */
  amount: number;
  /** The id of the color set that limits the colors, or `none`. */
  limit: string;
}

const COLOR_GUIDE_DEFAULTS: Readonly<ColorGuideSettings> = Object.freeze({
  base: '#2f7de1',
  rule: 'complementary',
  variation: 'tints',
  steps: 4,
  amount: 100,
  limit: 'none',
});
export const MOST_STEPS = 7;
export const LEAST_AMOUNT = 10;

declarePreferences({ colorGuide: {}, colorGuideRule: COLOR_GUIDE_DEFAULTS.rule });

/** Returns the stored settings, with defaults for invalid values. */
export function colorGuideSettings(prefs: Preferences): ColorGuideSettings {
  const stored = prefs.get('colorGuide');
  const { base, variation, steps, amount, limit } = { ...COLOR_GUIDE_DEFAULTS, ...stored };
  return {
    base: typeof base === 'string' && isHexColor(base) ? normalizeHex(base) : COLOR_GUIDE_DEFAULTS.base,
    rule: prefs.get('colorGuideRule'),
    variation: COLOR_VARIATIONS.find(({ id }) => id === variation)?.id ?? COLOR_GUIDE_DEFAULTS.variation,
    steps: soundSteps(steps),
    amount: isFiniteNumber(amount) ? clamp(amount, LEAST_AMOUNT, 100) : COLOR_GUIDE_DEFAULTS.amount,
    limit: typeof limit === 'string' ? limit : COLOR_GUIDE_DEFAULTS.limit,
  };
}

/** Returns a valid number of steps, or `instead` for anything that isn't a number. */
export function soundSteps(steps: unknown, instead = COLOR_GUIDE_DEFAULTS.steps): number {
  return isFiniteNumber(steps) && steps ? clamp(Math.round(steps), 1, MOST_STEPS) : instead;
}

/**
 * Returns the colors of the harmony and a row of variations for each. With `limit`, all are snapped to those
 * colors.
 */
export function colorGuideRows(
  { base, rule, variation, steps, amount }: ColorGuideSettings,
  limit: readonly string[] | null,
): { harmony: string[]; rows: string[][] } {
  const snap = colorMatcher(limit ?? []);
  const harmony = harmonyColors(base, rule);
  return {
    harmony: harmony.map(snap),
    rows: harmony.map(color => colorVariations(color, variation, steps, amount).map(snap)),
  };
}
