import type { FontFamily } from '../../engines/type/fonts/catalog';

/** Returns the matching families, best matches first. Bundled fonts come before local ones. */
export function searchFamilies(families: readonly FontFamily[], text: string): FontFamily[] {
  const query = text.trim().toLowerCase();
  if (!query) return [...families];
  const found = families.flatMap(family => {
    const score = matchScore(family, query);
    return score ? [{ family, score: score + (family.source === 'local' ? 10 : 0) }] : [];
  });
  return found.sort((a, b) => a.score - b.score).map(({ family }) => family);
}

/**
 * Returns the quality of a match from 1 (best) to 4, or 0 for no match: start of the name, start of a word,
 * part of the name, part of the category.
 */
function matchScore({ family, category }: FontFamily, query: string): number {
  const name = family.toLowerCase();
  if (name.startsWith(query)) return 1;
  if (name.includes(` ${query}`)) return 2;
  if (name.includes(query)) return 3;
  return category.includes(query) ? 4 : 0;
}
