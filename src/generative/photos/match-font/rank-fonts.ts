/*
 * Scores each available font against the answer and returns the best ones with a reason to show.
 * The evidence comes in tiers: the identified typeface itself, the closest fonts named in the
 * answer, likeness to an identified typeface, and the general look. A font keeps its single best
 * offer, not a sum, and the fit of its face then shifts the score slightly.
 */
import { clamp } from '../../../base/numbers';
import { type FontFamily, matchFace, REGULAR } from '../../../engines/type/fonts/catalog';
import type { FontAnswer } from './font-answer';
import {
  categoryLabel,
  classifyTypeface,
  classSimilarity,
  fontKey,
  normalizeCategory,
  ownClass,
  sharesTrait,
  type TypefaceClass,
} from './typefaces';

/** An available font that looks similar to some lettering. */
export interface FontMatch {
  family: string;
  weight: number;
  style: 'normal' | 'italic';
  /** From 0 to 1. */
  score: number;
  /** The reason, as shown to the user. */
  reason: string;
}

/** Returns the available fonts that are most similar to the service's answer, best first. */
export function rankFontMatches(
  answer: FontAnswer,
  fonts: readonly FontFamily[],
  { limit = 8 } = {},
): FontMatch[] {
  const identified = answer.fonts.map(font => ({
    ...font,
    key: fontKey(font.name),
    kind: classifyTypeface(font.name),
  }));
  const closest = answer.closest.map(fontKey);
  const matches = fonts.map((font): FontMatch => {
    const key = fontKey(font.family);
    const category = normalizeCategory(font.category);
    // Fonts outside the own table are compared by category alone, or not at all if that is unknown
    // too.
    const kind: TypefaceClass | null = ownClass(key) ?? (category ? { category, traits: new Set() } : null);
    let best = { score: 0, reason: '' };
    const offer = (score: number, reason: string): void => {
      // On a tie the earlier offer keeps its reason, so the order of the offers below matters.
      if (score > best.score) best = { score, reason };
    };
    const same = identified.find(each => each.key === key);
    if (same) offer(0.9 + 0.1 * same.confidence, 'Identified typeface');
    // The first of the closest fonts gets 0.85, the second 0.8, and so on.
    const turn = closest.indexOf(key);
    if (turn >= 0) offer(0.85 - 0.05 * turn, 'Closest match among your fonts');
    // A perfect likeness to a typeface identified with confidence 0.9 gives 0.45 + 0.36 = 0.81,
    // less than the 0.99 for that typeface itself.
    for (const other of identified) {
      if (!other.kind || other.key === key) continue;
      const isAlike = sharesTrait(other.kind, kind);
      const reason = isAlike
        ? `Similar to ${other.name}`
        : `${categoryLabel(other.kind.category)} like ${other.name}`;
      offer(classSimilarity(other.kind, kind) * (0.45 + 0.4 * other.confidence), reason);
    }
    const look = answer.category ? `${categoryLabel(answer.category)} like the sample` : 'Similar style';
    offer(0.6 * classSimilarity(answer, kind), look);
    const slant = answer.italic ? 'italic' : 'normal';
    const { weight, style } = matchFace(font, answer.weight, slant) ?? REGULAR;
    // The right weight adds as much to the score as the wrong slant takes away.
    const fit = style !== slant ? -0.03 : weight === answer.weight ? 0.03 : 0;
    const score = best.score + fit;
    return { family: font.family, weight, style, score, reason: best.reason };
  });
  // Filtering comes before clamping, and clamping before sorting: 1.02 and 1.01 both become 1 and
  // are then ordered by name.
  return matches
    .filter(({ score }) => score > 0.05)
    .map(match => ({ ...match, score: clamp(match.score, 0, 1) }))
    .sort((a, b) => b.score - a.score || a.family.localeCompare(b.family))
    .slice(0, limit);
}
