import { findFontFamily } from './catalog';

/** What every program has some font for. */
export type GenericFamily = 'serif' | 'sans-serif' | 'monospace';

const MONOSPACE = /mono(?!type)|courier|typewriter|consolas|menlo|monaco|\bcode\b/i;
const SERIF = new RegExp(
  'serif|times|roman|georgia|garamond|cambria|constantia|baskerville|palatino|bookman|schoolbook|antiqua|caslon|' +
    'minion|sabon|bembo|bodoni|didot|rockwell|mincho|simsun|songti|mingliu|batang|myungjo',
  'i',
);

const byName = new Map<string, GenericFamily>();

/** The kind of letters that come nearest to those of a family where it is missing. */
export function genericFamily(family: string): GenericFamily {
  const category = findFontFamily(family)?.category;
  return category === 'serif' || category === 'monospace' ? category : genericByName(family);
}

/** The same by nothing but its name. */
export function genericByName(family: string): GenericFamily {
  let kind = byName.get(family);
  if (!kind) {
    const isSerif = !/sans/i.test(family) && SERIF.test(family);
    kind = MONOSPACE.test(family) ? 'monospace' : isSerif ? 'serif' : 'sans-serif';
    byName.set(family, kind);
  }
  return kind;
}
