import { findFontFamily } from './catalog';

/** Generic families, which every system has. */
export type GenericFamily = 'serif' | 'sans-serif' | 'monospace';

const MONOSPACE = /mono(?!type)|courier|typewriter|consolas|menlo|monaco|\bcode\b/i;
const SERIF = new RegExp(
  'serif|times|roman|georgia|garamond|cambria|constantia|baskerville|palatino|bookman|schoolbook|antiqua|caslon|' +
    'minion|sabon|bembo|bodoni|didot|rockwell|mincho|simsun|songti|mingliu|batang|myungjo',
  'i',
);

const byName = new Map<string, GenericFamily>();

/** Returns the generic family that is most similar to a missing one. */
export function genericFamily(family: string): GenericFamily {
  const category = findFontFamily(family)?.category;
  return category === 'serif' || category === 'monospace' ? category : genericByName(family);
}

/** Guesses the generic family from the name alone. */
export function genericByName(family: string): GenericFamily {
  let kind = byName.get(family);
  if (!kind) {
    const isSerif = !/sans/i.test(family) && SERIF.test(family);
    kind = MONOSPACE.test(family) ? 'monospace' : isSerif ? 'serif' : 'sans-serif';
    byName.set(family, kind);
  }
  return kind;
}
