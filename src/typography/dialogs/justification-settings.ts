import { isEqual } from '../../base/equal';
import type { JustificationSettings } from '../../core/document/text-types';
import { JUSTIFICATION_DEFAULTS } from '../../engines/type/layout/settings';

/** What justified lines may change, with the least and the greatest percentage. */
export const JUSTIFICATION_ROWS = [
  { key: 'word', label: 'Word Spacing', lowest: 0, highest: 1000 },
  { key: 'letter', label: 'Letter Spacing', lowest: -100, highest: 500 },
  { key: 'glyph', label: 'Glyph Scaling', lowest: 50, highest: 200 },
] as const;

/** A sentence about the first setting that can't be, or nothing. Missing numbers are NaN. */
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

/** Settings as paragraphs store them: nothing for the defaults. */
export function storedJustification(settings: JustificationSettings): JustificationSettings | null {
  return isEqual(settings, JUSTIFICATION_DEFAULTS) ? null : settings;
}
