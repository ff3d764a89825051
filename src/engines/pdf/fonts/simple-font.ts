/*
 * Turns each byte of a string into a glyph with a name, text and width, and finds its outline in
 * the embedded font program. The constructor settles the encoding first, since the name of a code
 * decides its text, its standard width and often its outline. Decoded glyphs are kept by code and
 * shared between strings. Type 3 fonts take another path: their glyphs are content streams, found
 * by the same names.
 */
import { once } from '../../../base/once';
import type { Matrix } from '../../../core/geometry/types';
import { PdfDict, PdfName, PdfStream } from '../objects/values';
import { type Encoding, encodingNamed, standardEncoding } from './encodings';
import type { FontProgram } from './font-program';
import { FONT_FLAGS } from './font-style';
import { glyphNameToUnicode } from './glyph-names';
import { type GlyphCommand, transformGlyph } from './glyph-pen';
import { PdfFont, type PdfGlyph } from './pdf-font';
import { standardWidth } from './standard-widths';
import type { SfntFont } from './truetype';

/** A font with single-byte codes, which stand for glyph names. */
export class SimpleFont extends PdfFont {
  override readonly matrix: Matrix;
  override readonly resources: PdfDict | null;
  override readonly type3: boolean;
  private readonly symbolic: boolean;
  private readonly firstChar: number;
  private readonly widths: readonly unknown[] | null;
  private readonly missingWidth: number;
  private readonly differences = new Map<number, string>();
  private readonly baseEncoding: Encoding | null;
  /**
   * Whether the file itself names glyphs. If so, the names count even in symbolic fonts.
   */
  private readonly hasExplicitEncoding: boolean;
  private readonly charProcs: PdfDict | null;
  private readonly glyphs = new Map<number, PdfGlyph>();

  constructor(dict: PdfDict) {
    super(dict, dict.dict('FontDescriptor'));
    this.type3 = this.subtype === 'Type3';
    const matrix = this.type3 ? dict.numbers('FontMatrix', 6) : null;
    this.matrix = (matrix as Matrix | null) ?? [0.001, 0, 0, 0.001, 0, 0];
    this.resources = this.type3 ? dict.dict('Resources') : null;
    this.charProcs = this.type3 ? dict.dict('CharProcs') : null;
    this.firstChar = dict.num('FirstChar');
    this.widths = dict.array('Widths');
    this.missingWidth = this.descriptor?.num('MissingWidth') ?? 0;
    const flags = this.descriptor?.num('Flags') ?? 0;
    // If both flags are set, the font counts as not symbolic.
    this.symbolic = (flags & FONT_FLAGS.symbolic) > 0 && !(flags & FONT_FLAGS.nonsymbolic);
    const encoding = dict.get('Encoding');
    const named = encoding instanceof PdfDict ? encoding.name('BaseEncoding') : dict.name('Encoding');
    if (encoding instanceof PdfDict) this.readDifferences(encoding.array('Differences') ?? []);
    const explicit = named ? encodingNamed(named) : null;
    this.hasExplicitEncoding = explicit !== null || this.differences.size > 0;
    // These methods read `type3` and `symbolic`, so both must be set before. They may also load
    // the font program.
    this.baseEncoding = this.encodingOfSymbols() ?? explicit ?? this.usualEncoding();
  }

  private readDifferences(list: readonly unknown[]): void {
    let code = 0;
    for (const each of list) {
      // A number sets the code, and each name takes the next one: `[65 /A /B 97 /a]` names 65, 66
      // and 97.
      if (typeof each === 'number') code = each;
      else if (each instanceof PdfName) this.differences.set(code++, each.name);
    }
  }

  /**
   * Returns the encoding of a standard symbol font, which applies regardless of the file; null for other
   * fonts.
   */
  private encodingOfSymbols(): Encoding | null {
    const isSymbol = /^Symbol(MT)?\b/.test(this.info.family);
    // The outlines are checked last, so that only fonts with these names load their program here.
    if (this.type3 || !(isSymbol || this.isDingbats) || this.hasOutlines) return null;
    return encodingNamed(isSymbol ? 'SymbolEncoding' : 'ZapfDingbatsEncoding');
  }

  private get isDingbats(): boolean {
    return /Dingbats/.test(this.baseFont);
  }

  private usualEncoding(): Encoding | null {
    // Without a base encoding, names come from `Differences` or from the embedded font.
    if (this.symbolic || this.type3) return null;
    if (this.subtype === 'TrueType') return encodingNamed('WinAnsiEncoding');
    // An embedded font has its own encoding.
    return this.hasOutlines ? null : standardEncoding();
  }

  decode(text: string): PdfGlyph[] {
    return Array.from({ length: text.length }, (_, i) => this.glyph(text.charCodeAt(i)));
  }

  private glyph(code: number): PdfGlyph {
    let glyph = this.glyphs.get(code);
    if (!glyph) {
      const name = this.glyphNameFor(code);
      // Type 3 widths are in the space of the font's own matrix, others in thousandths.
      const width = this.widthOf(code, name) * (this.type3 ? this.matrix[0] : 0.001);
      glyph = { code, name, unicode: this.textOf(code, name), width, space: code === 32 };
      this.glyphs.set(code, glyph);
    }
    return glyph;
  }

  private glyphNameFor(code: number): string {
    // An empty name means that no source knows the code.
    return this.differences.get(code) ?? this.baseEncoding?.get(code) ?? this.ownName(code) ?? '';
  }

  /** Returns the name that the embedded font has for a code. */
  private ownName(code: number): string | undefined {
    const program = this.type3 ? null : this.loadProgram();
    if (program?.kind === 'type1') return program.font.encoding.get(code) ?? this.standardName(code);
    // Fonts with CIDs have no glyph names.
    if (program?.kind !== 'cff' || program.font.isCID) return undefined;
    const gid = program.font.encoding.get(code);
    return gid === undefined ? this.standardName(code) : program.font.glyphName(gid);
  }

  private standardName(code: number): string | undefined {
    return this.symbolic ? undefined : standardEncoding().get(code);
  }

  private textOf(code: number, name: string): string {
    const told = this.toUnicode?.lookup(code);
    // An empty text from the file counts too, and ends the search.
    if (typeof told === 'string') return told;
    if (this.toUnicodeIdentity) return String.fromCharCode(code);
    const text = glyphNameToUnicode(name, this.isDingbats);
    // A name without known text stays empty in fonts that aren't symbolic, since the code may not
    // be the letter it looks like.
    if (text || this.type3 || code < 32 || (name && !this.symbolic)) return text;
    // Codes from 128 to 159 are control characters in Unicode, but mostly printable in Windows:
    // 128 becomes `€`.
    const windows = code > 127 && code < 160 && encodingNamed('WinAnsiEncoding')!.get(code);
    return windows ? glyphNameToUnicode(windows) : String.fromCharCode(code);
  }

  /** Returns the width of a glyph in glyph units. */
  private widthOf(code: number, name: string): number {
    const width = this.widths?.[code - this.firstChar];
    if (typeof width === 'number') return width;
    // Once the file states any widths, standard ones no longer apply. A code outside the list then
    // gets `MissingWidth`, or 0 without one.
    return this.widths || this.missingWidth ? this.missingWidth : standardWidth(this.info, name);
  }

  override get hasOutlines(): boolean {
    return this.type3 ? this.charProcs !== null : super.hasOutlines;
  }

  override charProc(code: number): PdfStream | null {
    const procedure = this.charProcs?.get(this.glyphNameFor(code));
    return procedure instanceof PdfStream ? procedure : null;
  }

  protected outlineOf(glyph: PdfGlyph, program: FontProgram): GlyphCommand[] | null {
    const { code, name = '' } = glyph;
    if (program.kind === 'type1') {
      const { font } = program;
      // The encoding may use a name that the font lacks. Then the font's own name for the code is
      // tried.
      const found = font.has(name) ? name : font.encoding.get(code);
      return found && font.has(found) ? transformGlyph(font.glyphPath(found), font.matrix) : null;
    }
    if (program.kind === 'cff') {
      const { font, sfnt } = program;
      // `??` keeps glyph 0 if a source returns it; only a missing entry leads to the next source.
      const gid =
        font.nameToGid.get(name) ?? font.encoding.get(code) ?? (sfnt ? this.gidFor(glyph, sfnt) : null);
      return gid === null ? null : transformGlyph(font.glyphPath(gid), font.matrix);
    }
    const { font } = program;
    const gid = this.gidFor(glyph, font);
    return gid === null ? null : transformGlyph(font.glyphPath(gid), font.matrix);
  }

  /** Returns the glyph in a TrueType font, by its name if the code has one, otherwise by its code. */
  private gidFor({ code, name = '', unicode: text }: PdfGlyph, font: SfntFont): number | null {
    // The keys are platform and encoding: 3 is Windows, with 1 and 10 for Unicode and 0 for
    // symbols, and 1, 0 is Mac Roman.
    const unicode = font.cmap(3, 1) ?? font.cmap(3, 10);
    const platform0 = [...font.cmaps].find(([key]) => key.startsWith('0,'))?.[1];
    const macintosh = font.cmap(1, 0);
    const symbols = font.cmap(3, 0);
    if (name && (!this.symbolic || this.hasExplicitEncoding)) {
      const character = (glyphNameToUnicode(name) || text).codePointAt(0) ?? -1;
      const named = font.post.get(name);
      // Glyph 0 is the missing glyph, so `||` moves on to the next table. The Macintosh table
      // needs Mac Roman codes: `eacute` is 0x8E there, not 0xE9.
      const mapped =
        unicode?.(character) || platform0?.(character) || macintosh?.(macCodes().get(name) ?? -1);
      // If a letter has several forms, only the name tells which one is meant.
      const gid = /[._]/.test(name) ? named || mapped : mapped || named;
      if (gid) return gid;
    }
    // Symbol fonts often place their codes in a private area, so 0x41 is also tried as 0xF041,
    // 0xF141 and 0xF241.
    for (const start of symbols ? [0, 0xf000, 0xf100, 0xf200] : []) {
      const gid = symbols!(start + code);
      if (gid) return gid;
    }
    // Unlike above, glyph 0 is accepted here and ends the search.
    const gid = macintosh?.(code) ?? unicode?.(code) ?? platform0?.(code);
    if (gid !== undefined) return gid;
    // Without a table, the code serves as the glyph number, if the font has that many glyphs or
    // doesn't tell.
    return code < font.numGlyphs || !font.numGlyphs ? code : null;
  }
}

/**
 * Inverts the encoding. If several codes share a name, the last one stays.
 */
const macCodes = once(
  () => new Map(Array.from(encodingNamed('MacRomanEncoding')!, ([code, name]) => [name, code])),
);
