import { joinBytes } from '../../base/bytes';
import { invertMatrix, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { cmapsNeeded } from '../../engines/pdf/fonts/composite-font';
import type { FontProgram } from '../../engines/pdf/fonts/font-program';
import { glyphNameToUnicode } from '../../engines/pdf/fonts/glyph-names';
import { type GlyphCommand, transformGlyph } from '../../engines/pdf/fonts/glyph-pen';
import { loadCMaps } from '../../engines/pdf/fonts/named-cmaps';
import { PdfFont, type PdfGlyph } from '../../engines/pdf/fonts/pdf-font';
import { standardWidth } from '../../engines/pdf/fonts/standard-widths';
import { SfntFont } from '../../engines/pdf/fonts/truetype';
import { revealCharString, type1Font } from '../../engines/pdf/fonts/type1';
import { PdfDict, PdfName } from '../../engines/pdf/objects/values';
import type { Work } from '../pdf/read/operators';
import { CollectionFont, collectionFont } from './collection-fonts';
import { encodingArray } from './encoding-arrays';
import type { PostScriptInterpreter } from './interpreter';
import { readMatrix } from './matrices';
import { PsArray, PsDict, PsName, type PsObject, PsRecord, PsString } from './objects';

const USUAL: Matrix = [0.001, 0, 0, 0.001, 0, 0];

/** A font with this many units per em is treated like an ordinary one, even if procedures draw it. */
const [FEWEST_UNITS, MOST_UNITS] = [500, 5000];

/** Names that programs give to fonts if they omit the real name. */
const NUMBERED = /^[a-z]{1,2}[-_]?\d+([-_]\d+)*$/i;

/** Math fonts, in which a letter with another shape has another meaning. */
const MATHEMATICAL = /^([A-Z]{6}\+)?(cm(mib?|b?sy|ex)|lm(math|mi|sy|ex)|ms[ab]m|eu[fs][mb]|rsfs)\w*\d/i;

const textOf = (object: PsObject | undefined) =>
  object instanceof PsName ? object.name : object instanceof PsString ? object.text() : '';

/** A font that a program defines or refers to, adapted to the PDF interpreter. Its codes are single bytes. */
export class PsFont extends PdfFont {
  /** Maps glyph space to a font of size 1, as when the font was defined. */
  readonly own: Matrix;
  /** Whether procedures draw its glyphs. */
  readonly isDrawn: boolean;
  /** The widths of drawn glyphs by code. They are known after the first drawing. */
  readonly drawnWidths = new Map<number, readonly [x: number, y: number]>();
  private static count = 0;
  /** Identifies the font. */
  readonly number = ++PsFont.count;
  private readonly source: PsDict;
  private readonly encoding: PsArray | null;
  /** Glyphs without a code that were requested by name. */
  private readonly unencoded: string[] = [];
  private readonly known = new Map<number, PdfGlyph>();
  private made: FontProgram | null | undefined;

  constructor(source: PsDict, fallback: PsArray) {
    const description = new PdfDict();
    description.set('BaseFont', PdfName.get(realNameOf(source)));
    super(description, null);
    this.source = source;
    this.own = matrixOf(source);
    this.isDrawn = source.get('FontType') === 3;
    const encoding = source.get('Encoding');
    this.encoding = encoding instanceof PsArray && encoding.len ? encoding : fallback;
  }

  nameOf(code: number): string {
    const { encoding } = this;
    if (code > 255) return this.unencoded[code - 256] ?? '.notdef';
    return (encoding && code < encoding.len && textOf(encoding.get(code))) || '.notdef';
  }

  /** Returns the code of a glyph. A glyph without one gets an unused code. */
  codeOf(name: string): number {
    const free = 256 + this.unencoded.length;
    for (let code = 0; code < free; code++) if (this.nameOf(code) === name) return code;
    this.unencoded.push(name);
    return free;
  }

  /** Whether another font can replace it, even if procedures draw it. */
  get isReplaceable(): boolean {
    const units = 1 / Math.abs(this.own[0]);
    return !this.isOnlyKnownByShape && units >= FEWEST_UNITS && units <= MOST_UNITS;
  }

  private get isOnlyKnownByShape(): boolean {
    return NUMBERED.test(this.baseFont) || MATHEMATICAL.test(this.baseFont);
  }

  decode(text: string): PdfGlyph[] {
    return this.letters(text).map(letter => this.glyph(letter.charCodeAt(0)));
  }

  letters(text: string): string[] {
    return text.split('');
  }

  private glyph(code: number): PdfGlyph {
    let glyph = this.known.get(code);
    if (!glyph) {
      const name = this.nameOf(code);
      // Codes without a glyph leave a gap.
      const text = name === '.notdef' ? ' ' : glyphNameToUnicode(name, /Dingbats/.test(this.baseFont));
      // Use the outlines if no other font can replace this one.
      const unicode = this.isOnlyKnownByShape && this.hasOutlines ? '' : text;
      glyph = { code, name, unicode, width: this.widthOf(code, name), space: code === 32 };
      this.known.set(code, glyph);
    }
    return glyph;
  }

  private widthOf(code: number, name: string): number {
    const program = this.loadProgram();
    const drawn = this.drawnWidths.get(code);
    if (drawn) return drawn[0] * this.own[0];
    if (program?.kind === 'type1') return program.font.advance(name) * this.own[0];
    if (program?.kind === 'sfnt') return advanceOf(program.font, this.gidOf(name)) * this.own[0];
    return standardWidth(this.info, name) / 1000;
  }

  override loadProgram(): FontProgram | null {
    if (this.made === undefined) {
      this.made = null;
      try {
        this.made = programOf(this.source, this.own);
      } catch {
        // The text uses another font.
      }
    }
    return this.made;
  }

  protected outlineOf({ name = '' }: PdfGlyph, program: FontProgram): GlyphCommand[] | null {
    if (program.kind === 'type1') return transformGlyph(program.font.glyphPath(name), this.own);
    if (program.kind !== 'sfnt') return null;
    const matrix = multiplyMatrix(this.own, program.font.matrix);
    return transformGlyph(program.font.glyphPath(this.gidOf(name)), matrix);
  }

  private gidOf(name: string): number {
    const glyphs = this.source.get('CharStrings');
    const gid = glyphs instanceof PsDict ? glyphs.get(name) : 0;
    return typeof gid === 'number' ? gid : 0;
  }
}

/** Returns the real name of a font. Programs rename fonts whose encoding they change. */
function realNameOf(font: PsDict): string {
  const info = font.get('FontInfo');
  const full = info instanceof PsDict && font.get('CharStrings') === undefined && info.get('FullName');
  return (full && textOf(full)) || textOf(font.get('FontName')) || 'Helvetica';
}

/** Joins the parts of a font file in a program. */
export function sfntBytes(sfnts: PsArray): Uint8Array<ArrayBuffer> {
  const parts = sfnts.list().filter(part => part instanceof PsString);
  // In strings of an odd length, the last byte is padding.
  return joinBytes(parts.map(part => part.data().subarray(0, part.len - (part.len % 2))));
}

/** Returns the outlines of an embedded font; null if it has none. */
function programOf(font: PsDict, matrix: Matrix): FontProgram | null {
  const sfnts = font.get('sfnts');
  if (sfnts instanceof PsArray) {
    return { kind: 'sfnt', font: new SfntFont(sfntBytes(sfnts)) };
  }
  const glyphs = font.get('CharStrings');
  const secret = font.get('Private');
  if (!(glyphs instanceof PsDict && secret instanceof PsDict)) return null;
  const lenIV = secret.get('lenIV');
  const reveal = (object: PsObject) =>
    object instanceof PsString
      ? revealCharString(object.data(), typeof lenIV === 'number' ? lenIV : 4)
      : new Uint8Array();
  const subrs = secret.get('Subrs');
  const charStrings = new Map<string, Uint8Array>();
  for (const [name, object] of glyphs.map)
    if (typeof name === 'string' && object instanceof PsString) charStrings.set(name, reveal(object));
  if (!charStrings.size) return null;
  const parts = { matrix, encoding: new Map(), charStrings };
  return {
    kind: 'type1',
    font: type1Font(parts, subrs instanceof PsArray ? subrs.list().map(reveal) : []),
  };
}

/** Returns the width of a glyph, in shares of the type size. */
export function advanceOf({ tables, dv, unitsPerEm }: SfntFont, gid: number): number {
  const header = tables.get('hhea');
  const metrics = tables.get('hmtx');
  if (!header || !metrics) return 0.5;
  const count = dv.getUint16(header.offset + 34);
  const at = metrics.offset + 4 * Math.max(0, Math.min(gid, count - 1));
  return at + 2 <= dv.byteLength ? dv.getUint16(at) / unitsPerEm : 0.5;
}

export function matrixOf(font: PsDict): Matrix {
  const matrix = font.get('FontMatrix');
  return matrix instanceof PsArray && matrix.len >= 6 ? readMatrix(matrix) : USUAL;
}

/** The fonts that text can be shown in. */
export type ShownFont = PsFont | CollectionFont;

/** Loads the character maps that a font needs to decode text. */
export function* prepareFont(dict: PsDict): Work {
  const id = dict.get('FID');
  if (!(id instanceof PsRecord && id.value instanceof PdfDict)) return;
  const names = cmapsNeeded(id.value);
  if (names.length) yield loadCMaps(names).catch(() => {});
  id.value = new CollectionFont(id.value);
}

/** Returns the font for a dictionary. Scaled copies share the same font. */
export function fontOf(ps: PostScriptInterpreter, dict: PsDict): ShownFont {
  const known = dict.get('FID');
  if (known instanceof PsRecord) {
    const { value } = known;
    if (value instanceof PsFont || value instanceof CollectionFont) return value;
  }
  const font = new PsFont(dict, ps.systemdict.get('StandardEncoding') as PsArray);
  dict.set('FID', new PsRecord('fonttype', font));
  return font;
}

/** Returns a font by its name. Creates it if the program hasn't defined it. */
export function findFont(ps: PostScriptInterpreter, key: PsObject): PsDict {
  const known = ps.fonts.get(key);
  if (known instanceof PsDict) return known;
  const name = textOf(key) || 'Helvetica';
  const font = new PsDict([
    ['FontName', ps.names.intern(name)],
    ['FontMatrix', new PsArray([...USUAL])],
    ['FontType', 1],
    ['FontBBox', new PsArray([-200, -250, 1200, 950])],
    ['Encoding', encodingOf(ps, name)],
    ['PaintType', 0],
    ['FontInfo', new PsDict([['FullName', PsString.from(name)]])],
  ]);
  ps.fonts.set(name, font);
  const collection = collectionFont(name);
  if (collection) {
    font.set('FontType', 0);
    font.set('FID', new PsRecord('fonttype', collection));
  } else fontOf(ps, font);
  return font;
}

function encodingOf(ps: PostScriptInterpreter, font: string): PsObject {
  if (/^Symbol/.test(font)) return encodingArray(ps, 'SymbolEncoding');
  if (/Dingbats/.test(font)) return encodingArray(ps, 'ZapfDingbatsEncoding');
  // Return the same object, since programs compare encodings by identity.
  return ps.systemdict.get('StandardEncoding')!;
}

/** Returns a copy of a font with an additional transform. */
export function transformedFont(dict: PsDict, matrix: Matrix): PsDict {
  const copy = new PsDict(dict.map);
  copy.set('FontMatrix', new PsArray(multiplyMatrix(matrix, matrixOf(dict))));
  return copy;
}

/** A part of a string, and the font that it is in. */
export interface FontPart {
  dict: PsDict;
  text: string;
}

const MOST_LEVELS = 5;

/** Splits a string among the members of a composite font. */
export function fontParts(dict: PsDict, text: string, level = 0): FontPart[] {
  const members = dict.get('FDepVector');
  const encoding = dict.get('Encoding');
  if (dict.get('FontType') !== 0 || !(members instanceof PsArray) || level > MOST_LEVELS)
    return [{ dict, text }];
  const parts: { member: number; text: string }[] = [];
  for (const [member, part] of mappedParts(dict, text)) {
    const last = parts.at(-1);
    if (last?.member === member) last.text += part;
    else parts.push({ member, text: part });
  }
  return parts.flatMap(({ member, text: part }) => {
    const index = encoding instanceof PsArray && member < encoding.len ? encoding.get(member) : member;
    const found = typeof index === 'number' && index < members.len ? members.get(index) : null;
    return found instanceof PsDict ? fontParts(transformedFont(found, matrixOf(dict)), part, level + 1) : [];
  });
}

/** Yields the index of the member font for each glyph, and the bytes that remain for that font. */
function* mappedParts(dict: PsDict, text: string): Generator<[member: number, text: string]> {
  const type = dict.get('FMapType');
  const code = (i: number) => text.charCodeAt(i) || 0;
  const byte = (value: number) => String.fromCharCode(value);
  if (type === 3 || type === 7) {
    const given = dict.get('EscChar');
    const mark = typeof given === 'number' ? given : 255;
    let member = 0;
    for (let i = 0; i < text.length; i++)
      if (code(i) === mark) member = code(++i);
      else yield [member, text[i]];
  } else if (type === 4)
    for (const letter of text) yield [letter.charCodeAt(0) >> 7, byte(letter.charCodeAt(0) & 127)];
  else
    for (let i = 0; i < text.length; i += 2)
      if (type === 5) yield [(code(i) << 1) | (code(i + 1) >> 7), byte(code(i + 1) & 127)];
      else yield [code(i), text[i + 1] ?? ''];
}

/** Returns the matrix from a font of size 1 to user space. */
export const sizeMatrix = (dict: PsDict, font: ShownFont): Matrix =>
  multiplyMatrix(matrixOf(dict), invertMatrix(font.own));
