import { codePointsOf, glyphAlternates, glyphCharacter } from '../../engines/type/fonts/glyph-alternates';
import type { ParsedFont } from '../../engines/type/fonts/parsed-font';
import { UNICODE_BLOCKS, unicodeBlockName } from './unicode-blocks';

/** A filter for glyphs: a category, a Unicode block, or all. */
export type GlyphFilter = (typeof GLYPH_SHOW_OPTIONS)[number]['value'] | `block:${string}`;

export const GLYPH_SHOW_OPTIONS = [
  { value: 'all', label: 'Entire Font' },
  { value: 'alternates', label: 'Alternates for Current Selection' },
  { value: 'letters', label: 'Letters' },
  { value: 'numbers', label: 'Numbers' },
  { value: 'punctuation', label: 'Punctuation' },
  { value: 'symbols', label: 'Symbols' },
] as const;

const CATEGORIES = { letters: /[\p{L}\p{M}]/u, numbers: /\p{N}/u, punctuation: /\p{P}/u, symbols: /\p{S}/u };

export function glyphCodePoint(font: ParsedFont, glyph: number): number | null {
  const codePoint = codePointsOf(font)[glyph] ?? -1;
  return codePoint < 0 ? null : codePoint;
}

export function codePointLabel(codePoint: number): string {
  return `U+${codePoint.toString(16).toUpperCase().padStart(4, '0')}`;
}

/** Returns the Unicode blocks that a font covers at least partly. */
export function blocksOf(font: ParsedFont): string[] {
  const found = new Set<string>();
  for (const codePoint of codePointsOf(font)) if (codePoint >= 0) found.add(unicodeBlockName(codePoint));
  return UNICODE_BLOCKS.map(([name]) => name).filter(name => found.has(name));
}

/** Returns the glyphs that match a filter. `selected` is the text for the filter `alternates`. */
export function glyphList(font: ParsedFont, filter: GlyphFilter, selected: string): number[] {
  if (filter === 'alternates') return alternatesOfText(font, selected);
  const all = codePointsOf(font);
  const passes = filterTest(filter);
  const glyphs: number[] = [];
  // Skips the first glyph, which represents missing characters, and glyphs that can't be inserted: parts of
  // other glyphs and control characters.
  for (let i = 1; i < all.length; i++) {
    if (passes ? all[i] >= 0 && passes(all[i]) : (glyphCharacter(font, i) ?? '') >= ' ') glyphs.push(i);
  }
  return glyphs;
}

function filterTest(filter: Exclude<GlyphFilter, 'alternates'>): ((codePoint: number) => boolean) | null {
  if (filter === 'all') return null;
  if (filter in CATEGORIES) {
    const category = CATEGORIES[filter as keyof typeof CATEGORIES];
    return codePoint => category.test(String.fromCodePoint(codePoint));
  }
  const name = filter.slice('block:'.length);
  return codePoint => unicodeBlockName(codePoint) === name;
}

function alternatesOfText(font: ParsedFont, text: string): number[] {
  const { alts } = glyphAlternates(font);
  const glyphs = new Set<number>();
  for (const character of new Set(text)) {
    const glyph = font.charToGlyphIndex(character);
    if (!glyph) continue;
    glyphs.add(glyph);
    for (const alternate of alts.get(glyph) ?? []) glyphs.add(alternate.glyph);
  }
  return [...glyphs];
}

/** Returns the name of a glyph, with its code point if it has one. */
export function glyphName(font: ParsedFont, glyph: number): string {
  const codePoint = glyphCodePoint(font, glyph);
  const name = font.glyphs.get(glyph)?.name || `glyph ${glyph}`;
  return codePoint === null ? name : `${name} ${codePointLabel(codePoint)}`;
}
