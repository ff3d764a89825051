/** The capitalization of a word. A single capital letter counts as `title`. */
export type LetterCase = 'lower' | 'upper' | 'title' | 'mixed';

export function caseKind(word: string): LetterCase {
  const lower = word.toLowerCase();
  if (word === lower) return 'lower';
  if (word === word.toUpperCase() && (word.match(/\p{L}/gu)?.length ?? 0) > 1) return 'upper';
  return word === capitalized(lower) ? 'title' : 'mixed';
}

export function capitalized(word: string): string {
  const [first = ''] = word;
  return first.toUpperCase() + word.slice(first.length);
}
