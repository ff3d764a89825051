import { replacementsOf, unwrapSubtable } from './gsub';
import type { Coverage, GsubSubtable, ParsedFont } from './parsed-font';

/** The alternate glyphs of a font. */
export interface AlternatesIndex {
  /** Maps a glyph to its alternates, each with its feature and its number within that. */
  alts: Map<number, { glyph: number; tag: string; choice: number }[]>;
  /** Maps an alternate to its original glyph. */
  base: Map<number, number>;
}

/** Features that the text itself determines, so they offer no choice. */
const AUTOMATIC = new Set(
  'ccmp locl rlig liga clig calt dlig frac init medi fina isol rvrn mark mkmk kern'.split(' '),
);

const indexes = new WeakMap<ParsedFont, AlternatesIndex>();

export function glyphAlternates(font: ParsedFont): AlternatesIndex {
  const known = indexes.get(font);
  if (known) return known;
  const index: AlternatesIndex = { alts: new Map(), base: new Map() };
  const { gsub } = font.tables;
  for (const { tag, feature } of gsub?.features ?? []) {
    if (AUTOMATIC.has(tag)) continue;
    for (const lookup of feature.lookupListIndexes) {
      const { lookupType, subtables } = gsub!.lookups[lookup];
      for (const subtable of subtables) {
        const { type, table } = unwrapSubtable(lookupType, subtable);
        addAlternates(index, tag, type, table);
      }
    }
  }
  indexes.set(font, index);
  return index;
}

const codePoints = new WeakMap<ParsedFont, Int32Array>();

/** Returns the code point of each glyph, or -1 for glyphs without one. Doesn't parse the glyphs. */
export function codePointsOf(font: ParsedFont): Int32Array {
  const known = codePoints.get(font);
  if (known) return known;
  const all = new Int32Array(font.glyphs.length).fill(-1);
  for (const [codePoint, glyph] of Object.entries(font.tables.cmap.glyphIndexMap))
    if (all[glyph] < 0) all[glyph] = Number(codePoint);
  codePoints.set(font, all);
  return all;
}

/** Returns the character of a glyph. For alternates, this is the character of the original glyph. */
export function glyphCharacter(font: ParsedFont, glyph: number): string | null {
  const { base } = glyphAlternates(font);
  const all = codePointsOf(font);
  let at: number | undefined = glyph;
  for (let step = 0; at !== undefined && step <= 8; step++) {
    if (all[at] >= 0) return String.fromCodePoint(all[at]);
    at = base.get(at);
  }
  return null;
}

/**
 * Returns the `font-feature-settings` value that makes a browser draw an alternate, or an empty text for
 * other glyphs.
 */
export function alternateFeatures(font: ParsedFont, glyph: number): string {
  const { alts, base } = glyphAlternates(font);
  const all = codePointsOf(font);
  const settings: string[] = [];
  for (let at = glyph; !(all[at] >= 0) && settings.length < 8; ) {
    const from = base.get(at);
    const found = alts.get(from ?? -1)?.find(alternate => alternate.glyph === at);
    if (from === undefined || !found) break;
    settings.unshift(`"${found.tag}" ${found.choice}`);
    at = from;
  }
  return settings.join(', ');
}

function addAlternates(index: AlternatesIndex, tag: string, type: number, table: GsubSubtable): void {
  coveredGlyphs(table.coverage).forEach((glyph, k) => {
    for (const [i, alternate] of replacementsOf(type, table, glyph, k).entries()) {
      if (!alternate || alternate === glyph) continue;
      const known = index.alts.get(glyph) ?? [];
      if (known.some(entry => entry.glyph === alternate)) continue;
      index.alts.set(glyph, [...known, { glyph: alternate, tag, choice: i + 1 }]);
      if (!index.base.has(alternate)) index.base.set(alternate, glyph);
    }
  });
}

function coveredGlyphs(coverage: Coverage | undefined): number[] {
  if (coverage?.format !== 2) return coverage?.glyphs ?? [];
  return (coverage.ranges ?? []).flatMap(({ start, end }) =>
    Array.from({ length: end - start + 1 }, (_, k) => start + k),
  );
}
