import { deepEqual } from '../../base/equal';
import type { JustificationSettings } from '../../core/document/text-types';
import { JUSTIFICATION_DEFAULTS } from '../../engines/type/layout/settings';

/** The spacing that justification can change, with the allowed percentages. */
export const JUSTIFICATION_ROWS = [
  { key: 'word', label: 'Word Spacing', lowest: 0, highest: 1000 },
  { key: 'letter', label: 'Letter Spacing', lowest: -100, highest: 500 },
  { key: 'glyph', label: 'Glyph Scaling', lowest: 50, highest: 200 },
] as const;

/** Returns an error message for the first invalid setting, or an empty string. Missing numbers are NaN. */
export function justificationError(settings: JustificationSettings): string {
  for (const { key, label, lowest, highest } of JUSTIFICATION_ROWS) {
    const [min, desired, max] = [settings[`${key}Min`], settings[`${key}Desired`], settings[`${key}Max`]];
    if (![min, desired, max].every(Number.isFinite)) return `Enter numbers for ${label}.`;
    if (min < lowest || max > highest) return `${label} goes from ${lowest}% to ${highest}%.`;
    if (min > desired || desired > max)
      return `${label}: the minimum cannot be above the desired value, nor the desired value above the maximum.`;
  }
  const { autoLeading } = settings;
  return autoLeading >= 0 && autoLeading <= 500 ? '' : 'Auto Leading goes from 0% to 500%.';
}

/** Returns the settings as stored in paragraphs: null for the defaults. */
export function storedJustification(settings: JustificationSettings): JustificationSettings | null {
  return deepEqual(settings, JUSTIFICATION_DEFAULTS) ? null : settings;
}
