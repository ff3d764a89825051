import type { Matrix } from '../../../core/geometry/types';
import { decodeTextString, readableName } from '../objects/text-strings';
import { type PdfDict, PdfName, PdfStream } from '../objects/values';
import type { CMap } from './cmap';
import { type FontProgram, readFontProgram } from './font-program';
import { type FontStyle, fontStyleOf } from './font-style';
import type { GlyphCommand } from './glyph-pen';
import { parseCMap } from './parse-cmap';

/** The glyph for a character code in a string. */
export interface PdfGlyph {
  code: number;
  /** The text, which may have several characters or none. */
  unicode: string;
  /** The advance width at a font size of 1. */
  width: number;
  /** Whether word spacing applies. */
  space: boolean;
  /** The glyph name, in fonts with single-byte codes. */
  name?: string;
  /** The glyph number, in all other fonts. */
  cid?: number;
  /**
   * In vertical fonts, the position relative to the current point, and the distance to the next glyph, which
   * is negative.
   */
  vx?: number;
  vy?: number;
  advance?: number;
}

/** A font in a PDF file. Splits strings into glyphs, and has their outlines if the font is embedded. */
export abstract class PdfFont {
  readonly dict: PdfDict;
  readonly subtype: string;
  readonly baseFont: string;
  readonly descriptor: PdfDict | null;
  readonly info: FontStyle;
  readonly toUnicode: CMap | null;
  /** Whether the codes are Unicode characters. */
  readonly toUnicodeIdentity: boolean;
  /** Maps the space of drawn glyphs to a font of size 1. */
  readonly matrix: Matrix = [0.001, 0, 0, 0.001, 0, 0];
  readonly resources: PdfDict | null = null;
  readonly type3: boolean = false;
  readonly vertical: boolean = false;
  private program: FontProgram | null | undefined;
  private readonly outlines = new Map<number, GlyphCommand[] | null>();

  constructor(dict: PdfDict, descriptor: PdfDict | null) {
    this.dict = dict;
    this.subtype = dict.name('Subtype', 'Type1');
    this.descriptor = descriptor;
    this.baseFont = readableName(dict.name('BaseFont') ?? descriptor?.name('FontName') ?? '');
    this.info = fontStyleOf(this.baseFont, descriptor ? describe(descriptor) : undefined);
    const toUnicode = dict.get('ToUnicode');
    this.toUnicodeIdentity = toUnicode instanceof PdfName && /^Identity-[HV]$/.test(toUnicode.name);
    this.toUnicode = toUnicode instanceof PdfStream ? readToUnicode(toUnicode) : null;
  }

  /** Returns the glyphs of a string. Each character of the string is a byte. */
  abstract decode(text: string): PdfGlyph[];

  get hasOutlines(): boolean {
    return this.loadProgram() !== null;
  }

  loadProgram(): FontProgram | null {
    if (this.program === undefined) this.program = readFontProgram(this.descriptor);
    return this.program;
  }

  /** Returns the outline of a glyph in a font of size 1; null if the font has none. */
  glyphOutline(glyph: PdfGlyph): GlyphCommand[] | null {
    let outline = this.outlines.get(glyph.code);
    if (outline === undefined) {
      const program = this.loadProgram();
      outline = program && this.outlineOf(glyph, program);
      this.outlines.set(glyph.code, outline);
    }
    return outline;
  }

  protected abstract outlineOf(glyph: PdfGlyph, program: FontProgram): GlyphCommand[] | null;

  /** Returns the content stream that draws a glyph, in Type 3 fonts. */
  charProc(_code: number): PdfStream | null {
    return null;
  }
}

const describe = (descriptor: PdfDict) => ({
  family: decodeTextString(descriptor.get('FontFamily')),
  weight: descriptor.num('FontWeight'),
  italicAngle: descriptor.num('ItalicAngle'),
  flags: descriptor.num('Flags'),
});

function readToUnicode(stream: PdfStream): CMap | null {
  try {
    return parseCMap(stream.decoded, { toUnicode: true });
  } catch {
    return null;
  }
}
