/** How the letters of a word are written; a single capital is a title's. */
export type LetterCase = 'lower' | 'upper' | 'title' | 'mixed';

export function caseKind(word: string): LetterCase {
  const lower = word.toLowerCase();
  if (word === lower) return 'lower';
  if (word === word.toUpperCase() && (word.match(/\p{L}/gu)?.length ?? 0) > 1) return 'upper';
  return word === capitalized(lower) ? 'title' : 'mixed';
}

/** The word with its first letter as a capital. */
export function capitalized(word: string): string {
  const [first = ''] = word;
  return first.toUpperCase() + word.slice(first.length);
}
