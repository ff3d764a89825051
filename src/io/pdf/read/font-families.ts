import type { FontStyle } from '../../../engines/pdf/fonts/font-style';

/** Families that stand in for others, the best first. */
const STAND_INS: Readonly<Record<FontStyle['category'], readonly string[]>> = {
  sans: ['Arial', 'Helvetica', 'Helvetica Neue', 'Roboto', 'Inter', 'Open Sans'],
  serif: ['Times New Roman', 'Times', 'Source Serif 4', 'Merriweather', 'Lora'],
  mono: ['Courier New', 'Courier', 'Roboto Mono', 'Source Code Pro'],
  symbol: ['Inter', 'Roboto'],
};

const MAKERS = /(?:psmt|mt|ps|std|pro|lt)$/;
const WIDTHS = /cond|narrow|compressed|extended|expanded|wide/i;

export interface FamilyMatcher {
  /** The font's own family, under the name that the program has for it. */
  exact(info: FontStyle, postScriptName: string): string | null;
  /** A family of the same kind. */
  substitute(info: FontStyle): string;
}

/** Finds families for the fonts of a file among those that the program has. */
export function fontFamilyMatcher(families: readonly string[]): FamilyMatcher {
  const known = new Map(families.map(family => [normalized(family), family]));
  return {
    exact(info, postScriptName) {
      const name = postScriptName.replace(/^[A-Z]{6}\+/, '').split(/[-,]/)[0];
      for (const candidate of [info.family, name].map(normalized)) {
        const family = known.get(candidate) ?? known.get(candidate.replace(MAKERS, ''));
        // Condensed faces of a family are much narrower than the others.
        if (candidate && family) return info.width === 'normal' || WIDTHS.test(family) ? family : null;
      }
      return null;
    },
    substitute({ category }) {
      const standIn = (STAND_INS[category] ?? STAND_INS.sans).find(family => known.has(normalized(family)));
      return standIn ?? families[0] ?? 'Inter';
    },
  };
}

const normalized = (name: string) => name.toLowerCase().replace(/[^a-z0-9]/g, '');
