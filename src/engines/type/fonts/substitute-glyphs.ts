import { featureTags, type OpenTypeAttrs } from './features';
import { glyphAlternates } from './glyph-alternates';
import { applyLookup, featureLookups, type RunGlyph } from './gsub';
import type { GsubTable, ParsedFont } from './parsed-font';

/** Converts characters to glyphs and applies a style's OpenType features. */
export function substituteGlyphs(
  font: ParsedFont,
  characters: readonly string[],
  style: OpenTypeAttrs,
): RunGlyph[] {
  const run = characters.map((c, ci): RunGlyph => {
    return { g: isSingle(c) ? font.charToGlyphIndex(c) || 0 : 0, ci, n: 1, c };
  });
  const { gsub } = font.tables;
  if (gsub) {
    const lookups = [...lookupsWithPlaces(font, gsub, characters, style)].sort(([a], [b]) => a - b);
    for (const [lookup, places] of lookups) {
      for (let at = 0; at < run.length; at++) {
        if (places.some(allows => allows(run[at].ci))) applyLookup(gsub, lookup, run, at);
      }
    }
  }
  if (style.altGlyph != null) chooseAlternate(font, run, style.altGlyph);
  return run;
}

/** Returns the glyph with which a single feature replaces another one, or null. */
export function substituteByFeature(font: ParsedFont, glyph: number, tag: string): number | null {
  const { gsub } = font.tables;
  const run: RunGlyph[] = [{ g: glyph, ci: 0, n: 1, c: '' }];
  if (gsub) for (const lookup of featureLookups(font, tag)) applyLookup(gsub, lookup, run, 0);
  return run[0].g === glyph ? null : run[0].g;
}

/** Whether this is a single visible code point. The browser draws longer clusters. */
function isSingle(c: string): boolean {
  return c !== '' && c !== '\n' && c !== '\t' && c.length === (c.codePointAt(0)! > 0xffff ? 2 : 1);
}

type Places = (character: number) => boolean;
const everywhere: Places = () => true;

/** Returns the lookups of a style's features, each with the characters at which it may start. */
function lookupsWithPlaces(
  font: ParsedFont,
  gsub: GsubTable,
  characters: readonly string[],
  style: OpenTypeAttrs,
): Map<number, Places[]> {
  const found = new Map<number, Places[]>();
  const add = (lookups: readonly number[], places: Places) => {
    for (const lookup of lookups) found.set(lookup, [...(found.get(lookup) ?? []), places]);
  };
  const fractions = fractionParts(characters, style.fractions);
  const tags = new Set(fractions.length ? [...featureTags(style), 'frac'] : featureTags(style));
  for (const tag of tags) {
    const lookups = featureLookups(font, tag);
    if (tag === 'frac') add(lookups, i => fractions[i] !== undefined);
    else if (tag === 'ordn' && !lookups.every(lookup => isContextual(gsub, lookup))) {
      const ordinal = ordinalLetters(characters);
      add(lookups, i => ordinal[i]);
    } else add(lookups, everywhere);
  }
  // With a fraction slash, browsers also apply these features in addition to `frac`.
  if (fractions.length && (characters.includes('\u2044') || !featureLookups(font, 'frac').length)) {
    const missing = (tag: string) => featureLookups(font, tag).filter(lookup => !found.has(lookup));
    const [numerators, denominators] = [missing('numr'), missing('dnom')];
    add(numerators, i => fractions[i] === 'before');
    add(denominators, i => fractions[i] === 'after');
  }
  return found;
}

function isContextual(gsub: GsubTable, lookup: number): boolean {
  const { lookupType, subtables } = gsub.lookups[lookup];
  const type = lookupType === 7 ? subtables[0]?.lookupType : lookupType;
  return type === 5 || type === 6;
}

const isDigit = (c: string | undefined) => c !== undefined && c >= '0' && c <= '9' && c.length === 1;

/**
 * Returns on which side of the slash each character of a fraction is, or an empty list if there is no
 * fraction. A fraction slash always forms one, as in browsers; a normal slash only with `isWished`.
 */
function fractionParts(characters: readonly string[], isWished = false): ('before' | 'slash' | 'after')[] {
  const isSlash = (c: string) => c === '\u2044' || (isWished && c === '/');
  const parts: ('before' | 'slash' | 'after')[] = [];
  characters.forEach((c, slash) => {
    if (!isSlash(c) || !isDigit(characters[slash - 1]) || !isDigit(characters[slash + 1])) return;
    for (let i = slash - 1; isDigit(characters[i]); i--) parts[i] ??= 'before';
    parts[slash] = 'slash';
    for (let i = slash + 1; isDigit(characters[i]); i++) parts[i] = 'after';
  });
  return parts;
}

/** Marks the letters after a number, such as "nd" in "2nd". */
function ordinalLetters(characters: readonly string[]): boolean[] {
  const ordinal: boolean[] = [];
  characters.forEach((c, i) => {
    ordinal[i] = c.toUpperCase() !== c.toLowerCase() && (isDigit(characters[i - 1]) || !!ordinal[i - 1]);
  });
  return ordinal;
}

/** Replaces glyphs with the chosen alternate if it belongs to them. */
function chooseAlternate(font: ParsedFont, run: RunGlyph[], chosen: number): void {
  const { alts } = glyphAlternates(font);
  const leadsToChosen = (glyph: number) => {
    const seen = new Set([glyph]);
    for (const g of seen) {
      if (g === chosen) return true;
      for (const alternate of alts.get(g) ?? []) seen.add(alternate.glyph);
    }
    return false;
  };
  run.forEach((entry, i) => {
    if (entry.n !== 1) return;
    const own = font.charToGlyphIndex(entry.c);
    if (own && leadsToChosen(own)) run[i] = { ...entry, g: chosen };
  });
}
