import { featureTags, type OpenTypeAttrs } from './features';
import { glyphAlternates } from './glyph-alternates';
import { applyLookup, featureLookups, type RunGlyph } from './gsub';
import type { GsubTable, ParsedFont } from './parsed-font';

/** Turns characters into the glyphs that a style's OpenType switches ask for. */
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

/** The glyph that one feature alone puts in the place of another, or null. */
export function substituteByFeature(font: ParsedFont, glyph: number, tag: string): number | null {
  const { gsub } = font.tables;
  const run: RunGlyph[] = [{ g: glyph, ci: 0, n: 1, c: '' }];
  if (gsub) for (const lookup of featureLookups(font, tag)) applyLookup(gsub, lookup, run, 0);
  return run[0].g === glyph ? null : run[0].g;
}

/** Clusters of several code points are left to the platform, and so is what isn't drawn. */
function isSingle(c: string): boolean {
  return c !== '' && c !== '\n' && c !== '\t' && c.length === (c.codePointAt(0)! > 0xffff ? 2 : 1);
}

type Places = (character: number) => boolean;
const everywhere: Places = () => true;

/** The lookups that the style's features use, each with the characters at which it may start. */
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
  // With a fraction slash, browsers ask the font for these beside its fractions.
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
 * For each character of a fraction, the side of the slash on which it stands; empty without fractions. The fraction slash
 * makes one by itself, as it does where browsers draw text; any other only where it `isWished`.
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

/** The letters that follow a number: the nd of 2nd. */
function ordinalLetters(characters: readonly string[]): boolean[] {
  const ordinal: boolean[] = [];
  characters.forEach((c, i) => {
    ordinal[i] = c.toUpperCase() !== c.toLowerCase() && (isDigit(characters[i - 1]) || !!ordinal[i - 1]);
  });
  return ordinal;
}

/** Gives the chosen glyph to the characters that it is an alternate of. */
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
