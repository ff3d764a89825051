import { loadOnce } from '../../../base/load-once';
import { type PairKerning, readKernTable } from './old-kerning';
import type { PathCommand } from './parsed-font';
import { unpackWoff } from './unpack-woff';

/** The same text shaper that browsers use, so that outlines match what they draw. */
const shaper = loadOnce(async () => {
  const module: typeof import('harfbuzzjs') & { ready?: Promise<void> } = await import('harfbuzzjs');
  // In the built program, the module loads before the shaper is ready.
  await module.ready;
  return module;
});

/** A glyph with its position in a cluster, in em. The y axis points down. */
export interface ClusterGlyph {
  id: number;
  x: number;
  y: number;
}

/** Characters that share glyphs, such as a letter with accents, a ligature, or a syllable. */
export interface Cluster {
  /** The range [start, end) in the text, in UTF-16 units. */
  start: number;
  end: number;
  glyphs: ClusterGlyph[];
  /** Advance width in em. */
  advance: number;
}

export interface ShapingOptions {
  /** The range to shape. The surrounding text still affects how letters join. */
  start: number;
  end: number;
  rtl: boolean;
  /** Turns off ligatures, for text with letter spacing. */
  isSpaced: boolean;
  /** Positions of full-width punctuation that is set at half width. */
  narrowed?: readonly number[];
}

/** A glyph composed of glyphs of another font. Invisible characters have no parts. */
export interface ComposedGlyph {
  parts: readonly ClusterGlyph[];
  /** In em. */
  advance: number;
}

/** A font for outlining text. Provides the glyphs of characters, their positions, and their outlines. */
export interface OutlineFont {
  has(character: string): boolean;
  /** Returns the clusters of a text in one script, from left to right. Missing characters have glyph 0. */
  shape(text: string, options: ShapingOptions): Cluster[];
  /** Returns the outline of a glyph at size 1. The y axis points down. */
  outline(glyph: number): PathCommand[];
  /** Advance width in em. */
  advance(glyph: number): number;
  unitsPerEm: number;
  /** Whether the file contains exactly these outlines in TrueType format. */
  isTrueType: boolean;
  /** Whether glyphs without an outline may be bitmaps. */
  hasPictures: boolean;
  /** Returns a copy of a font table, or null if it doesn't exist. */
  table(tag: string): Uint8Array | null;
}

/** Opens a font file for outlining text. `weight` selects one in a variable font. */
export async function openOutlineFont(file: ArrayBuffer, weight = 400): Promise<OutlineFont> {
  const [{ Blob, Buffer, Direction, Face, Feature, Font, Variation, shape }, bytes] = await Promise.all([
    shaper(),
    unpackWoff(file),
  ]);
  const face = new Face(new Blob(bytes));
  const font = new Font(face);
  const em = face.upem || 1000;
  const hasWeights = 'wght' in face.getAxisInfos();
  if (hasWeights) font.setVariations([new Variation('wght', weight)]);
  const hasTable = (tag: string) => !!face.referenceTable(tag)?.length;
  const spaced = ['liga', 'clig', 'dlig', 'hlig', 'calt'].map(tag => new Feature(tag, 0));
  const kerning = oldKerning(face);
  const buffer = new Buffer();
  return {
    has: character => font.nominalGlyph(character.codePointAt(0) ?? 0) !== undefined,
    shape(text, { start, end, rtl, isSpaced, narrowed = [] }) {
      buffer.reset();
      buffer.addText(text, start, end - start);
      buffer.setDirection(rtl ? Direction.RTL : Direction.LTR);
      // Some letters depend on the language. The page's language is English.
      buffer.setLanguage('en');
      buffer.guessSegmentProperties();
      const narrow = narrowed.map(at => new Feature('halt', 1, at, at + 1));
      shape(font, buffer, isSpaced ? [...spaced, ...narrow] : narrow);
      const clusters: Cluster[] = [];
      let previous: number | undefined;
      for (const glyph of buffer.getGlyphInfosAndPositions()) {
        const { codepoint: id, cluster, xAdvance = 0, xOffset = 0, yOffset = 0 } = glyph;
        let last = clusters.at(-1);
        if (kerning && last && previous !== undefined) last.advance += kerning(previous, id) / em;
        if (last?.start !== cluster)
          clusters.push((last = { start: cluster, end: cluster, glyphs: [], advance: 0 }));
        last.glyphs.push({ id, x: last.advance + xOffset / em, y: -yOffset / em });
        last.advance += xAdvance / em;
        if (!UNSEEN.test(text[cluster + last.glyphs.length - 1])) previous = id;
      }
      clusters.forEach((cluster, i) => {
        cluster.end = clusters[rtl ? i - 1 : i + 1]?.start ?? end;
      });
      return clusters;
    },
    outline: glyph => font.glyphToJson(glyph).map(command => pathCommand(command, 1 / em)),
    advance: glyph => font.glyphHAdvance(glyph) / em,
    unitsPerEm: em,
    isTrueType: hasTable('glyf') && !hasWeights,
    hasPictures: hasTable('CBDT') || hasTable('sbix'),
    // Copied, since the shaper may move its memory.
    table: tag => (hasTable(tag) ? face.referenceTable(tag)!.slice() : null),
  };
}

/** Joiners and other invisible characters that don't interrupt kerning. */
const UNSEEN = /(?![\u00ad\u200b\u200e\u200f\u202a-\u202e\ufeff])\p{Default_Ignorable_Code_Point}/u;

/** Returns the kerning of the old `kern` table, for fonts whose kerning the shaper doesn't support. */
function oldKerning(face: import('harfbuzzjs').Face): PairKerning | null {
  if (face.getTableFeatureTags('GPOS').includes('kern')) return null;
  const table = face.referenceTable('kern');
  return table?.length ? readKernTable(table) : null;
}

function pathCommand({ type, values }: { type: string; values: number[] }, scale: number): PathCommand {
  const [a, b, c, d, e, f] = values.map((value, i) => (i % 2 ? -value : value) * scale);
  if (type === 'M' || type === 'L') return { type, x: a, y: b };
  if (type === 'Q') return { type, x1: a, y1: b, x: c, y: d };
  return type === 'C' ? { type, x1: a, y1: b, x2: c, y2: d, x: e, y: f } : { type: 'Z' };
}
