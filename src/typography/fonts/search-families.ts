import type { FontFamily } from '../../engines/type/fonts/catalog';

/** The families that a search finds, those of the program first and in each part the better matches before others. */
export function searchFamilies(families: readonly FontFamily[], text: string): FontFamily[] {
  const query = text.trim().toLowerCase();
  if (!query) return [...families];
  const found = families.flatMap(family => {
    const score = matchScore(family, query);
    return score ? [{ family, score: score + (family.source === 'local' ? 10 : 0) }] : [];
  });
  return found.sort((a, b) => a.score - b.score).map(({ family }) => family);
}

/** 1 is best, 0 no match: the start of the name, of a word in it, a part of it, a part of the category. */
function matchScore({ family, category }: FontFamily, query: string): number {
  const name = family.toLowerCase();
  if (name.startsWith(query)) return 1;
  if (name.includes(` ${query}`)) return 2;
  if (name.includes(query)) return 3;
  return category.includes(query) ? 4 : 0;
}
