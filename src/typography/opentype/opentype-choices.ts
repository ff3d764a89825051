import type { CharAttrs } from '../../core/document/text-types';
import type { Choice } from '../attribute-choices';

/**
 * The choices for OpenType features, and tests for their support. Tags are those of the font's GSUB table.
 */

export const FIGURE_OPTIONS: readonly Choice<CharAttrs['figures']>[] = [
  { value: 'default', label: 'Default Figure' },
  { value: 'tabular-lining', label: 'Tabular Lining' },
  { value: 'proportional-lining', label: 'Proportional Lining' },
  { value: 'proportional-oldstyle', label: 'Proportional Oldstyle' },
  { value: 'tabular-oldstyle', label: 'Tabular Oldstyle' },
];

export const POSITION_OPTIONS: readonly Choice<CharAttrs['otPosition']>[] = [
  { value: 'default', label: 'Default Position' },
  { value: 'sups', label: 'Superscript' },
  { value: 'subs', label: 'Subscript' },
  { value: 'numr', label: 'Numerator' },
  { value: 'dnom', label: 'Denominator' },
];

/** A feature that is on or off, with sample text that shows it in many fonts. */
export interface OpenTypeToggle {
  key:
    | 'ligatures'
    | 'contextual'
    | 'discretionary'
    | 'swash'
    | 'stylistic'
    | 'titling'
    | 'ordinals'
    | 'fractions';
  label: string;
  sample: string;
  tags: readonly string[];
  /** Whether the feature is on by default. */
  byDefault: boolean;
}

export const OPENTYPE_TOGGLES: readonly OpenTypeToggle[] = [
  toggle('ligatures', 'Standard Ligatures', 'fi', 'liga', true),
  toggle('contextual', 'Contextual Alternates', 'ct', 'calt clig', true),
  toggle('discretionary', 'Discretionary Ligatures', 'st', 'dlig'),
  toggle('swash', 'Swash', 'Q', 'swsh'),
  toggle('stylistic', 'Stylistic Alternates', 'a', 'salt'),
  toggle('titling', 'Titling Alternates', 'T', 'titl'),
  toggle('ordinals', 'Ordinals', '1st', 'ordn'),
  toggle('fractions', 'Fractions', '1/2', 'frac'),
];

function toggle(
  key: OpenTypeToggle['key'],
  label: string,
  sample: string,
  tags: string,
  byDefault = false,
): OpenTypeToggle {
  return { key, label, sample, tags: tags.split(' '), byDefault };
}

/** The numbers of stylistic sets. */
export const STYLISTIC_SETS: readonly number[] = Array.from({ length: 20 }, (_, i) => i + 1);

const stylisticSetTag = (set: number): string => `ss${String(set).padStart(2, '0')}`;

/** The feature tags of a font, or null while they are unknown. */
export type FeatureTags = ReadonlySet<string> | null;

/** Whether a font supports a feature. Fractions can also be composed of numerators. */
export function supportsToggle(tags: FeatureTags, { key, tags: wanted }: OpenTypeToggle): boolean {
  return !tags || wanted.some(tag => tags.has(tag)) || (key === 'fractions' && tags.has('numr'));
}

export function supportsPosition(tags: FeatureTags, position: CharAttrs['otPosition']): boolean {
  return !tags || position === 'default' || tags.has(position);
}

export function supportsStylisticSet(tags: FeatureTags, set: number): boolean {
  return !tags || tags.has(stylisticSetTag(set));
}

/** Whether a font supports a figure style, either by a feature or by default. */
export function supportsFigureStyle(tags: FeatureTags, figures: CharAttrs['figures']): boolean {
  if (!tags || figures === 'default') return true;
  const [spacing, shape] = figures.split('-');
  const plainShape = tags.has('lnum') && !tags.has('onum') ? 'oldstyle' : 'lining';
  const plainSpacing = tags.has('tnum') ? null : 'proportional';
  const hasSpacing = tags.has(spacing === 'tabular' ? 'tnum' : 'pnum') || spacing === plainSpacing;
  return hasSpacing && (tags.has(shape === 'lining' ? 'lnum' : 'onum') || shape === plainShape);
}

/** Toggles a stylistic set and returns the sets as stored in text. */
export function withStylisticSet(sets: readonly number[] | null, set: number): number[] | null {
  const others = (sets ?? []).filter(each => each !== set);
  const next = sets?.includes(set) ? others : [...others, set].sort((a, b) => a - b);
  return next.length ? next : null;
}
