import type { CharAttrs } from '../../../core/document/text-types';

export type OpenTypeAttrs = Pick<
  CharAttrs,
  | 'ligatures'
  | 'contextual'
  | 'discretionary'
  | 'swash'
  | 'stylistic'
  | 'stylisticSets'
  | 'titling'
  | 'ordinals'
  | 'fractions'
  | 'figures'
  | 'otPosition'
  | 'altGlyph'
>;

const FIGURES: Record<string, string[]> = {
  'tabular-lining': ['tnum', 'lnum'],
  'proportional-lining': ['pnum', 'lnum'],
  'proportional-oldstyle': ['pnum', 'onum'],
  'tabular-oldstyle': ['tnum', 'onum'],
};

/** Whether a style needs more than the browser's default text features. */
export function hasOpenTypeFeatures(style: OpenTypeAttrs): boolean {
  return (
    style.ligatures === false ||
    style.contextual === false ||
    style.discretionary ||
    style.swash ||
    style.stylistic ||
    style.titling ||
    style.ordinals ||
    style.fractions ||
    !!style.stylisticSets?.length ||
    (!!style.figures && style.figures !== 'default') ||
    (!!style.otPosition && style.otPosition !== 'default') ||
    style.altGlyph != null
  );
}

/** Returns the tags of the substitution features that a style uses. */
export function featureTags(style: OpenTypeAttrs): string[] {
  const tags = ['rlig'];
  if (style.ligatures !== false) tags.push('liga');
  if (style.contextual !== false) tags.push('clig', 'calt');
  if (style.discretionary) tags.push('dlig');
  if (style.swash) tags.push('swsh');
  if (style.stylistic) tags.push('salt');
  for (const set of style.stylisticSets ?? []) tags.push(`ss${String(set).padStart(2, '0')}`);
  if (style.titling) tags.push('titl');
  if (style.ordinals) tags.push('ordn');
  if (style.fractions) tags.push('frac');
  tags.push(...(FIGURES[style.figures] ?? []));
  if (style.otPosition && style.otPosition !== 'default') tags.push(style.otPosition);
  return tags;
}

/** Returns a style's features as a `font-feature-settings` value, or an empty text for the defaults. */
export function fontFeatureSettings(style: OpenTypeAttrs): string {
  if (!hasOpenTypeFeatures(style)) return '';
  const off = [
    ...(style.ligatures === false ? ['liga'] : []),
    ...(style.contextual === false ? ['clig', 'calt'] : []),
  ];
  const on = featureTags(style).filter(tag => !['rlig', 'liga', 'clig', 'calt'].includes(tag));
  return [...off.map(tag => `"${tag}" 0`), ...on.map(tag => `"${tag}" 1`)].join(', ');
}
