import type { Matrix } from '../../../core/geometry/types';
import { decodeTextString, readableName } from '../objects/text-strings';
import { type PdfDict, PdfName, PdfStream } from '../objects/values';
import type { CMap } from './cmap';
import { type FontProgram, readFontProgram } from './font-program';
import { type FontStyle, fontStyleOf } from './font-style';
import type { GlyphCommand } from './glyph-pen';
import { parseCMap } from './parse-cmap';

/** What one character code of a shown string stands for. */
export interface PdfGlyph {
  code: number;
  /** The text; perhaps several characters, perhaps none. */
  unicode: string;
  /** Its advance for a font size of 1. */
  width: number;
  /** Whether word spacing applies. */
  space: boolean;
  /** Its name, in fonts whose codes are single bytes. */
  name?: string;
  /** Its number, in all others. */
  cid?: number;
  /** In vertical fonts, where the glyph stands from the current point, and the way to the next one, which goes down. */
  vx?: number;
  vy?: number;
  advance?: number;
}

/** A font of a file: it divides strings into glyphs, and has outlines where the file brings them along. */
export abstract class PdfFont {
  readonly dict: PdfDict;
  readonly subtype: string;
  readonly baseFont: string;
  readonly descriptor: PdfDict | null;
  readonly info: FontStyle;
  readonly toUnicode: CMap | null;
  /** Whether codes are the characters themselves. */
  readonly toUnicodeIdentity: boolean;
  /** From the space of glyphs that are drawings to that of a font of size 1. */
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

  /** Whether all glyphs are known as text. */
  static hasText(glyphs: readonly PdfGlyph[]): boolean {
    return glyphs.every(glyph => glyph.unicode);
  }

  /** The glyphs of a shown string, whose characters are bytes. */
  abstract decode(text: string): PdfGlyph[];

  get hasOutlines(): boolean {
    return this.loadProgram() !== null;
  }

  loadProgram(): FontProgram | null {
    if (this.program === undefined) this.program = readFontProgram(this.descriptor);
    return this.program;
  }

  /** The outline of a glyph in a font of size 1; null where the font has none. */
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

  /** How a glyph is drawn, in fonts whose glyphs are drawings. */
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
