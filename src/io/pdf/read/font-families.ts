import type { FontStyle } from '../../../engines/pdf/fonts/font-style';

/** Substitute families, in order of preference. */
const STAND_INS: Readonly<Record<FontStyle['category'], readonly string[]>> = {
  sans: ['Arial', 'Helvetica', 'Helvetica Neue', 'Roboto', 'Inter', 'Open Sans'],
  serif: ['Times New Roman', 'Times', 'Source Serif 4', 'Merriweather', 'Lora'],
  mono: ['Courier New', 'Courier', 'Roboto Mono', 'Source Code Pro'],
  symbol: ['Inter', 'Roboto'],
};

const MAKERS = /(?:psmt|mt|ps|std|pro|lt)$/;

export interface FamilyMatcher {
  /** Returns the available family that is the font's own; null if there is none. */
  exact(info: FontStyle, postScriptName: string): string | null;
  /** Returns a substitute of the same category. */
  substitute(info: FontStyle): string;
}

/** Matches the fonts of a file with the available families. */
export function fontFamilyMatcher(families: readonly string[]): FamilyMatcher {
  const known = new Map(families.map(family => [normalized(family), family]));
  return {
    exact(info, postScriptName) {
      const name = postScriptName.replace(/^[A-Z]{6}\+/, '').split(/[-,]/)[0];
      for (const candidate of [info.family, name].map(normalized)) {
        const family = known.get(candidate) ?? known.get(candidate.replace(MAKERS, ''));
        if (candidate && family) return family;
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
