import { loadOnce } from '../../../base/load-once';
import { type PairKerning, readKernTable } from './old-kerning';
import type { PathCommand } from './parsed-font';
import { unpackWoff } from './unpack-woff';

/** The shaper that browsers set text with, so that outlines look as what they draw. */
const shaper = loadOnce(async () => {
  const module: typeof import('harfbuzzjs') & { ready?: Promise<void> } = await import('harfbuzzjs');
  // As the program is built, the module is there before the shaper is.
  await module.ready;
  return module;
});

/** A glyph with its place in a cluster, in em; y points down. */
export interface ClusterGlyph {
  id: number;
  x: number;
  y: number;
}

/** Characters that are shown by glyphs of their own: a letter with its accents, a ligature, a syllable. */
export interface Cluster {
  /** Units [start, end) of the text. */
  start: number;
  end: number;
  glyphs: ClusterGlyph[];
  /** How far the pen goes on, in em. */
  advance: number;
}

export interface ShapingOptions {
  /** The part of the text that is wanted; what stands around it still joins its letters. */
  start: number;
  end: number;
  rtl: boolean;
  /** Letters that are spaced form no ligatures. */
  isSpaced: boolean;
  /** Where full-width signs stand that give up the empty half of their room. */
  narrowed?: readonly number[];
}

/** Glyphs that are one in another font: none for a character without ink. */
export interface ComposedGlyph {
  parts: readonly ClusterGlyph[];
  /** In em. */
  advance: number;
}

/** A font as its text is outlined: which glyphs show which characters, where they stand, and how they look. */
export interface OutlineFont {
  has(character: string): boolean;
  /** The clusters of a text in one script, from left to right. Characters that the font lacks have the glyph 0. */
  shape(text: string, options: ShapingOptions): Cluster[];
  /** The outline of a glyph at a size of 1, y pointing down. */
  outline(glyph: number): PathCommand[];
  /** In em. */
  advance(glyph: number): number;
  unitsPerEm: number;
  /** Whether the file has the very outlines of this face, as TrueType draws them. */
  isTrueType: boolean;
  /** Whether a glyph without an outline may be a picture. */
  hasPictures: boolean;
  /** A copy of a table of the file; null where it has none of this name. */
  table(tag: string): Uint8Array | null;
}

/** Opens the file of a font for outlining text. If it holds many weights, the one that is asked for counts. */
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
      // Some letters look otherwise in some languages; the page speaks this one.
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
    // The shaper may move what it shows of its memory.
    table: tag => (hasTable(tag) ? face.referenceTable(tag)!.slice() : null),
  };
}

/** Joiners and the like, across which letters are kerned. */
const UNSEEN = /(?![\u00ad\u200b\u200e\u200f\u202a-\u202e\ufeff])\p{Default_Ignorable_Code_Point}/u;

/** The kerning of fonts that have none that the shaper goes by. */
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
