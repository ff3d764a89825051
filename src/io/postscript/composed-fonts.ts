/*
 * Turns a font whose glyphs are addressed by number into a font dictionary for the interpreter.
 * The operands come from the stack, and the source font is either among them or looked up as a
 * resource. Its data is then translated into PDF objects, with glyph widths and the embedded font
 * file. That description travels in the `FID` entry of the new dictionary.
 */
import { joinBytes } from '../../base/bytes';
import { SfntFont } from '../../engines/pdf/fonts/truetype';
import { PdfDict, PdfName, PdfStream } from '../../engines/pdf/objects/values';
import { pdfDict } from './collection-fonts';
import type { PostScriptInterpreter } from './interpreter';
import { PsArray, PsDict, PsName, type PsObject, PsRecord, PsString } from './objects';
import { advanceOf, sfntBytes } from './ps-fonts';

const nameOf = (object: PsObject | undefined) => (object instanceof PsName ? object.name : '');

/** Combines a font with numbered glyphs and a character map, and defines the result as a named font. */
export function composeFont(ps: PostScriptInterpreter): void {
  // Operands come off in reverse order, so the key was pushed first. Just the first member is used
  // below.
  const [members, order, key] = [ps.pop(), ps.pop(), ps.pop()];
  let source = members instanceof PsArray && members.len ? members.get(0) : null;
  if (!(source instanceof PsDict)) {
    // A member that isn't a dictionary serves as the key for `findresource`, whose result is
    // popped right after.
    ps.push(source);
    ps.push(ps.names.intern('CIDFont'));
    ps.execName('findresource');
    source = ps.pop();
  }
  const map = nameOf(order instanceof PsDict ? order.get('CMapName') : order);
  const font = new PsDict([
    ['FontType', 0],
    ['FontName', key],
    ['FontMatrix', new PsArray([0.001, 0, 0, 0.001, 0, 0])],
    ['FID', new PsRecord('fonttype', described(source as PsDict, nameOf(key), map))],
  ]);
  ps.fonts.set(key, font);
  ps.push(font);
}

/** Returns the PDF description of such a font. */
function described(source: PsDict, name: string, order: string): PdfDict {
  const BaseFont = PdfName.get(nameOf(source.get('CIDFontName')) || name);
  const member = pdfDict({ Subtype: PdfName.get('CIDFontType2'), BaseFont });
  const sfnts = source.get('sfnts');
  if (sfnts instanceof PsArray) {
    const bytes = sfntBytes(sfnts);
    const glyphs = glyphNumbers(source.get('CIDMap'));
    const font = new SfntFont(bytes);
    const count = glyphs ? glyphs.length / 2 : Number(source.get('CIDCount') ?? 0);
    // With a map, bytes 1 and 44 for a character select glyph 1 * 256 + 44 = 300. An advance of
    // 0.5 becomes a width of 500, which fits the font matrix of 0.001.
    const widths = Array.from({ length: Math.min(65_536, Math.floor(count)) }, (_, cid) =>
      Math.round(1000 * advanceOf(font, glyphs ? glyphs[2 * cid] * 256 + glyphs[2 * cid + 1] : cid)),
    );
    member.set('W', [0, widths]);
    member.set(
      'FontDescriptor',
      pdfDict({ FontName: BaseFont, FontFile2: new PdfStream(new PdfDict(), bytes) }),
    );
    if (glyphs) member.set('CIDToGIDMap', new PdfStream(new PdfDict(), glyphs));
  }
  const Encoding = PdfName.get(order);
  return pdfDict({ Subtype: PdfName.get('Type0'), BaseFont, Encoding, DescendantFonts: [member] });
}

/** Returns the glyph of each character in two bytes; null if characters and glyphs have the same numbers. */
function glyphNumbers(map: PsObject | undefined): Uint8Array | null {
  const strings = (map instanceof PsArray ? map.list() : [map]).filter(each => each instanceof PsString);
  // An odd last byte is dropped from each string before joining, as it would shift all later pairs
  // by one.
  return strings.length ? joinBytes(strings.map(each => each.data().subarray(0, each.len & ~1))) : null;
}
