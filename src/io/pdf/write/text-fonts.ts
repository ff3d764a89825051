import { getOrMake } from '../../../base/get-or-make';
import type { ResolvedStyle } from '../../../core/document/text-types';
import type { GlyphShape, GlyphSource } from '../../../core/text/glyph-shapes';
import { FONT_FLAGS } from '../../../engines/pdf/fonts/font-style';
import type { PdfFile } from '../../../engines/pdf/objects/pdf-file';
import { formatPdfNumber as f, pdfTextString } from '../../../engines/pdf/objects/pdf-syntax';
import {
  fontMetrics,
  isColored,
  mayBeEmbedded,
  postscriptNameIn,
  viewOf,
} from '../../../engines/type/fonts/font-tables';
import type { ComposedGlyph, OutlineFont } from '../../../engines/type/fonts/outline-font';
import { styleInFont } from '../../../engines/type/fonts/synthetic-italic';
import { writeCff } from '../../../engines/type/fonts/write-cff';
import { writeTrueType } from '../../../engines/type/fonts/write-truetype';
import { EM, type Face, faceName, type GlyphCode, type ShapeFonts, unicodeMap } from './shape-fonts';

/** The fonts that a file may embed. Text in other fonts is written as drawn glyphs. */
export type EmbeddedKinds = 'all' | 'truetype' | 'none';

interface Glyph extends ComposedGlyph {
  code: number;
  text: string;
  /** In glyph space. */
  width: number;
}

/** An embedded font for a face, with the glyphs that the document uses. */
interface EmbeddedFont {
  object: number;
  face: Face;
  font: OutlineFont;
  glyphs: Map<string, Glyph>;
}

/** Two-byte codes allow more glyphs, but the parts of composite glyphs need numbers, too. */
const MOST_GLYPHS = 30_000;

/**
 * Embeds the fonts of a document, with the glyphs that it uses. Characters that form a letter together are
 * one glyph, which is read as all of them. Fonts that may not be embedded and those with colored letters are
 * written as drawn glyphs.
 */
export class TextFonts {
  private readonly file: PdfFile;
  private readonly shapes: ShapeFonts;
  private readonly kinds: EmbeddedKinds;
  private readonly warnings: Set<string>;
  private readonly fonts = new Map<OutlineFont, Map<string, EmbeddedFont>>();
  private readonly embeddable = new Map<OutlineFont, boolean>();

  constructor(file: PdfFile, shapes: ShapeFonts, kinds: EmbeddedKinds, warnings: Set<string>) {
    this.file = file;
    this.shapes = shapes;
    this.kinds = kinds;
    this.warnings = warnings;
  }

  /** Returns the code that shows a shape and is read as `text`. */
  code(style: ResolvedStyle, shape: GlyphShape, text: string): GlyphCode {
    const { fontFamily, fontWeight } = style;
    const face = { fontFamily, fontWeight, fontStyle: styleInFont(style) };
    const source = shape.source ?? (shape.contours.length ? null : BLANK);
    const glyph = source && this.isEmbedded(source.font, fontFamily) && this.glyph(face, source, shape, text);
    return glyph || this.shapes.code(face, shape, text);
  }

  /** Writes the fonts. No glyphs may be added afterward. */
  finish(): void {
    for (const faces of this.fonts.values()) for (const font of faces.values()) this.write(font);
    this.shapes.finish();
  }

  private isEmbedded(font: OutlineFont, family: string): boolean {
    if (this.kinds === 'none' || (this.kinds === 'truetype' && !font.isTrueType)) return false;
    let known = this.embeddable.get(font);
    if (known === undefined) {
      const isForbidden = !mayBeEmbedded(font);
      known = !isForbidden && !isColored(font);
      this.embeddable.set(font, known);
      if (isForbidden)
        this.warnings.add(
          `Text in "${family}" was written as drawn letters, since its maker doesn’t allow files to hold it.`,
        );
      else if (!known)
        this.warnings.add(
          `Text in "${family}" was written as drawn letters in one color, without those that the font has of its own.`,
        );
    }
    return known;
  }

  private glyph(
    face: Face,
    { font, glyphs: parts }: GlyphSource,
    { advance }: GlyphShape,
    text: string,
  ): GlyphCode | null {
    const { object, glyphs } = this.fontFor(face, font);
    // Round to the precision of the font itself.
    const width = Number(f((Math.round(advance * font.unitsPerEm) / font.unitsPerEm) * EM, 2));
    const key = `${text}|${width}|${parts.map(({ id, x, y }) => `${id} ${x} ${y}`).join()}`;
    let glyph = glyphs.get(key);
    if (!glyph) {
      if (glyphs.size >= MOST_GLYPHS) return null;
      glyphs.set(key, (glyph = { code: glyphs.size + 1, text, width, advance, parts }));
    }
    return { font: object, code: glyph.code, width, bytes: 2 };
  }

  private fontFor(face: Face, font: OutlineFont): EmbeddedFont {
    const faces = getOrMake(this.fonts, font, () => new Map());
    const key = `${face.fontFamily}|${face.fontWeight}|${face.fontStyle}`;
    return getOrMake(faces, key, () => ({ object: this.file.alloc(), face, font, glyphs: new Map() }));
  }

  private write({ object, face, font, glyphs: used }: EmbeddedFont): void {
    const { file } = this;
    const glyphs = [...used.values()];
    const name = `${subsetTag(glyphs)}+${nameOf(font, face)}`;
    const { isTrueType } = font;
    const program = isTrueType ? writeTrueType(font, glyphs) : writeCff(font, name, glyphs);
    const stream = isTrueType
      ? `/FontFile2 ${file.addStream(`/Length1 ${program.length}`, program)} 0 R`
      : `/FontFile3 ${file.addStream('/Subtype /CIDFontType0C', program)} 0 R`;
    const descriptor = file.add(
      `<< /Type /FontDescriptor /FontName /${name} /FontFamily ${pdfTextString(face.fontFamily)}` +
        ` /FontWeight ${f(face.fontWeight || 400)} ${metricsEntries(font, face)} ${stream} >>`,
    );
    const descendant = file.add(
      `<< /Type /Font /Subtype /CIDFontType${isTrueType ? '2 /CIDToGIDMap /Identity' : '0'} /BaseFont /${name}` +
        ' /CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >>' +
        ` /FontDescriptor ${descriptor} 0 R /DW 0 /W [1 [${glyphs.map(({ width }) => f(width, 2)).join(' ')}]] >>`,
    );
    file.set(
      object,
      `<< /Type /Font /Subtype /Type0 /BaseFont /${name} /Encoding /Identity-H` +
        ` /DescendantFonts [${descendant} 0 R] /ToUnicode ${file.addStream('', unicodeMap(glyphs, 2))} 0 R >>`,
    );
  }
}

/**
 * Replaces the font for letters that no font has. These are drawn in another way, and the text is only there
 * to be found.
 */
const BLANK: GlyphSource = {
  font: {
    has: () => false,
    shape: () => [],
    outline: () => [],
    advance: () => 0,
    table: () => null,
    unitsPerEm: EM,
    isTrueType: false,
    hasPictures: false,
  },
  glyphs: [],
};

/** Returns the name by which other programs find a font. */
function nameOf(font: OutlineFont, face: Face): string {
  const names = font.table('name');
  const own = names && postscriptNameIn(viewOf(names));
  // In a variable font, the name belongs to only one of its weights.
  const name = own && !font.table('fvar') ? own : faceName(face);
  return name.replace(/[^\w-]/g, '') || 'Text';
}

/** Returns six capital letters that tell apart subsets of the same font. */
function subsetTag(glyphs: readonly Glyph[]): string {
  let hash = 7;
  for (const letter of glyphs.map(({ text, width }) => `${text}${width}`).join())
    hash = (Math.imul(hash, 31) + letter.codePointAt(0)!) >>> 0;
  return Array.from({ length: 6 }, (_, i) =>
    String.fromCharCode(65 + (Math.floor(hash / 26 ** i) % 26)),
  ).join('');
}

function metricsEntries(font: OutlineFont, { fontWeight }: Face): string {
  const { box, ascent, descent, capHeight, italicAngle, isMonospaced } = fontMetrics(font);
  const flags =
    FONT_FLAGS.symbolic + (isMonospaced ? FONT_FLAGS.fixedPitch : 0) + (italicAngle ? FONT_FLAGS.italic : 0);
  // Fonts don't state the width of their stems. Viewers need it only to replace a missing font.
  const stem = Math.round(50 + ((fontWeight || 400) / 65) ** 2);
  return (
    `/Flags ${flags} /ItalicAngle ${italicAngle} /FontBBox [${box.join(' ')}]` +
    ` /Ascent ${ascent} /Descent ${descent} /CapHeight ${capHeight} /StemV ${stem}`
  );
}
