/*
 * Reads a CFF font into lookup tables and draws its glyphs on demand. The reader walks the lists
 * at the start of the file, then follows offsets from the top dictionary to the charstrings,
 * names, subroutines and codes. Errors in these tables make reading fail, while errors in a single
 * outline only empty that glyph. Fonts with numbered glyphs may be split into parts, each with its
 * own subroutines and matrix, so drawing first finds the part of a glyph.
 */
import { once } from '../../../base/once';
import { IDENTITY_MATRIX } from '../../../core/geometry/matrix';
import { byteText } from '../objects/lexer';
import { type CffDict, ESCAPE, readDict, readIndex, readNumber } from './cff-data';
import { encodingNamed, standardEncoding } from './encodings';
import { type GlyphCommand, GlyphPen, GlyphWork, MOST_ACCENTS, transformGlyph } from './glyph-pen';
import numberedNames from './tables/numbered-names.txt?raw';
import { readTable } from './tables/read-table';
import { drawType2 } from './type2-charstring';

/** A font program in the Compact Font Format. Its glyphs are identified by their indexes (GIDs). */
export interface CffFont {
  /** Whether glyphs have numbers (CIDs) instead of names. */
  isCID: boolean;
  nGlyphs: number;
  /** Maps glyph coordinates to a font of size 1. */
  matrix: readonly number[];
  nameToGid: ReadonlyMap<string, number>;
  cidToGid: ReadonlyMap<number, number>;
  encoding: ReadonlyMap<number, number>;
  /** Empty if glyphs have numbers. */
  glyphName(gid: number): string;
  /** Returns the outline of a glyph; empty if it is damaged or missing. */
  glyphPath(gid: number): GlyphCommand[];
}

/**
 * Keys as `readDict` stores them: a two-byte operator is ESCAPE plus its second byte, so
 * `fontMatrix` is 1207.
 */
const OP = {
  charset: 15,
  encoding: 16,
  charStrings: 17,
  private: 18,
  subrs: 19,
  fontMatrix: ESCAPE + 7,
  ros: ESCAPE + 30,
  fdArray: ESCAPE + 36,
  fdSelect: ESCAPE + 37,
};

const USUAL_MATRIX = [0.001, 0, 0, 0.001, 0, 0];

/** Reads the first font of a file. Throws if it is invalid. */
export function readCff(bytes: Uint8Array): CffFont {
  // The third byte of the file tells where the first list starts. The four lists follow each other
  // without gaps, so each must be read to find the next.
  const names = readIndex(bytes, readNumber(bytes, 2, 1));
  const dicts = readIndex(bytes, names.end);
  const strings = readIndex(bytes, dicts.end);
  const globals = readIndex(bytes, strings.end).items;
  const top = readDict(dicts.items[0] ?? new Uint8Array());
  // A missing operator reads as 0. For the charset and the encoding, 0 is also a valid choice: the
  // first predefined one.
  const at = (operator: number) => top.get(operator)?.[0] ?? 0;
  if (!at(OP.charStrings)) throw new RangeError('No CharStrings');
  const charStrings = readIndex(bytes, at(OP.charStrings)).items;
  const nGlyphs = charStrings.length;
  const isCID = top.has(OP.ros);
  const charset = readCharset(bytes, at(OP.charset), nGlyphs, isCID);
  // Numbers below 391 are standard names, and the others count into the font's own strings: 391 is
  // item 0. A number beyond the list gives an empty name.
  const nameOf = (sid: number) => {
    const own = strings.items[sid - STANDARD_STRINGS];
    return sid < STANDARD_STRINGS ? tables().get('CFF')![sid] : own ? byteText(own) : '';
  };
  const glyphName = (gid: number) => (isCID ? '' : nameOf(charset[gid] ?? 0));
  const nameToGid = new Map(isCID ? [] : charset.map((sid, gid) => [nameOf(sid), gid]));
  const cidToGid = new Map(isCID ? charset.map((cid, gid) => [cid, gid]) : []);

  const topSubrs = readSubrs(bytes, top);
  const partDicts = isCID && at(OP.fdArray) ? readIndex(bytes, at(OP.fdArray)).items.map(readDict) : [];
  const parts = partDicts.map(dict => ({ subrs: readSubrs(bytes, dict), matrix: matrixOf(dict) }));
  // A glyph passes through the matrix of its part, then that of the font. Only a font without any has the
  // usual one.
  const matrix = matrixOf(top) ?? (parts.some(part => part.matrix) ? IDENTITY_MATRIX : USUAL_MATRIX);
  const partOf = isCID ? readSelection(bytes, at(OP.fdSelect), nGlyphs) : () => 0;

  // Draws one glyph, and through `drawCode` the components of accented ones. Pen and work are
  // shared with the components, so that everything ends up in one outline.
  const draw = (gid: number, pen: GlyphPen, work: GlyphWork, depth: number) => {
    const subrs = parts[partOf(gid)]?.subrs ?? topSubrs;
    const drawCode = (code: number, dx: number, dy: number) => {
      // Components are given by standard code, which leads to a name and then to a glyph. Fonts
      // with numbered glyphs have no names here, so their components are skipped. The depth limit
      // ends glyphs that refer to themselves.
      const component = nameToGid.get(standardEncoding().get(code) ?? '');
      if (component === undefined || depth > MOST_ACCENTS) return;
      // The pen moves by differences. To place a component at 100 when the pen is at 30, it moves
      // by 70.
      pen.move(dx - pen.x, dy - pen.y);
      draw(component, pen, work, depth + 1);
    };
    if (charStrings[gid]) drawType2(charStrings[gid], { pen, work, globals, locals: subrs, drawCode });
  };
  return {
    isCID,
    nGlyphs,
    matrix,
    nameToGid,
    cidToGid,
    glyphName,
    encoding: isCID ? new Map() : readEncoding(bytes, at(OP.encoding), nameToGid, nameOf),
    glyphPath(gid) {
      const pen = new GlyphPen();
      try {
        draw(gid, pen, new GlyphWork(), 0);
      } catch {
        // Drops what was drawn before the error, so a damaged glyph is never shown in part.
        return [];
      }
      // Only the matrix of the part is applied here. Callers still have to apply `matrix` of the
      // font.
      const own = parts[partOf(gid)]?.matrix;
      return own ? transformGlyph(pen.commands, own) : pen.commands;
    },
  };
}

const tables = once(() => readTable(numberedNames));
const STANDARD_STRINGS = 391;
/**
 * The order matters, since the offset of a charset (0, 1 or 2) is used as the index.
 */
const CHARSETS = ['ISOAdobe', 'Expert', 'ExpertSubset'];

/**
 * Returns null for a missing, incomplete or all-zero matrix, so that callers can fall back with
 * `??`.
 */
function matrixOf(dict: CffDict): readonly number[] | null {
  const matrix = dict.get(OP.fontMatrix);
  return matrix?.length === 6 && matrix.some(each => each) ? matrix : null;
}

/** Reads the subroutines that belong to a dictionary. */
function readSubrs(bytes: Uint8Array, dict: CffDict): readonly Uint8Array[] {
  // The operands are the size, then the offset. The position of the subroutines counts from the
  // start of this private data, not of the file: 2000 and 40 lead to 2040.
  const [size = 0, offset = 0] = dict.get(OP.private) ?? [];
  const [subrs = 0] = (size && readDict(bytes.subarray(offset, offset + size)).get(OP.subrs)) || [];
  return subrs ? readIndex(bytes, offset + subrs).items : [];
}

/** Returns the name or number of each glyph. */
function readCharset(bytes: Uint8Array, offset: number, count: number, isCID: boolean): number[] {
  if (offset < CHARSETS.length) {
    if (isCID) return Array.from({ length: count }, (_, gid) => gid);
    const ranges = tables()
      .get(CHARSETS[offset])!
      .map(range => range.split('-').map(Number));
    return ranges
      .flatMap(([first, last = first]) => Array.from({ length: last - first + 1 }, (_, i) => first + i))
      .slice(0, count);
  }
  // Glyph 0 is not stored in the list, so its entry is added here and reading starts with glyph 1.
  const charset = [0];
  const format = readNumber(bytes, offset, 1);
  // The format equals the size of the count after each first number: none, one byte or two bytes.
  const more = format === 0 ? 0 : format;
  for (let at = offset + 1; charset.length < count; at += 2 + more) {
    const first = readNumber(bytes, at, 2);
    // The count excludes the first: 10 with 3 more covers 10 to 13, which is four glyphs.
    const last = first + (more ? readNumber(bytes, at + 2, more) : 0);
    for (let name = first; name <= last && charset.length < count; name++) charset.push(name);
  }
  return charset;
}

/** Returns the glyph for each code. */
function readEncoding(
  bytes: Uint8Array,
  offset: number,
  nameToGid: ReadonlyMap<string, number>,
  nameOf: (sid: number) => string,
): Map<number, number> {
  const encoding = new Map<number, number>();
  const add = (code: number, name: string) => {
    const gid = nameToGid.get(name);
    if (gid !== undefined) encoding.set(code, gid);
  };
  if (offset < 2) {
    const names = offset ? encodingNamed('ExpertEncoding')! : standardEncoding();
    for (const [code, name] of names) add(code, name);
    return encoding;
  }
  // The low seven bits choose the layout, and the high bit announces extra codes after it. Codes
  // are assigned to glyphs in order, starting with glyph 1.
  const format = readNumber(bytes, offset, 1);
  const count = readNumber(bytes, offset + 1, 1);
  let at = offset + 2;
  let gid = 1;
  if ((format & 127) === 0) for (let i = 0; i < count; i++) encoding.set(readNumber(bytes, at++, 1), gid++);
  else if ((format & 127) === 1)
    for (let i = 0; i < count; i++, at += 2) {
      const first = readNumber(bytes, at, 1);
      for (let k = 0; k <= readNumber(bytes, at + 1, 1); k++) encoding.set(first + k, gid++);
    }
  // The extra entries start where the loops above left `at`. Each has a code and a two-byte name
  // number, and can give a glyph a second code.
  if (format & 128)
    for (let left = readNumber(bytes, at++, 1); left > 0; left--, at += 3)
      add(readNumber(bytes, at, 1), nameOf(readNumber(bytes, at + 1, 2)));
  return encoding;
}

/** Returns a function that finds the part to which a glyph belongs. */
function readSelection(bytes: Uint8Array, offset: number, count: number): (gid: number) => number {
  const format = offset ? readNumber(bytes, offset, 1) : -1;
  if (format === 0) {
    const parts = bytes.subarray(offset + 1, offset + 1 + count);
    return gid => parts[gid] ?? 0;
  }
  if (format !== 3) return () => 0;
  // Ranges take three bytes each and store no end. It is read from the start of the next range, or
  // for the last one from the number that closes the list. With starts 0 and 100, glyph 100
  // belongs to the second range.
  const ranges = Array.from({ length: readNumber(bytes, offset + 1, 2) }, (_, i) => {
    const at = offset + 3 + 3 * i;
    return {
      first: readNumber(bytes, at, 2),
      part: readNumber(bytes, at + 2, 1),
      end: readNumber(bytes, at + 3, 2),
    };
  });
  return gid => ranges.find(({ first, end }) => gid >= first && gid < end)?.part ?? 0;
}
