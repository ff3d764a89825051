import type { PdfFont } from '../../../engines/pdf/fonts/pdf-font';
import type { SfntFont } from '../../../engines/pdf/fonts/truetype';
import { ascii85Encode, psNameLiteral } from './ps-syntax';

/** The number of codes in a font with single-byte codes. */
export const CODES = 256;

/** The maximum length of a string, which must have fewer than 65,536 bytes. */
const LONGEST = 60_000;

/**
 * Returns the lines that define the `CODES` codes of an embedded font from `first` on as a separate font. Old
 * printers support these fonts, but not fonts with larger codes. All of them share the font program.
 */
export function stretchOfFont(font: PdfFont, name: string, first: number, program: string): string[] {
  const codes: string[] = [];
  const glyphs: string[] = [];
  const texts: string[] = [];
  const used = new Set<string>();
  for (let code = 0; code < CODES; code++) {
    const glyph = first + code;
    const [{ unicode, width }] = font.decode(String.fromCharCode(first / CODES, code));
    if (!glyph || (!unicode && !width)) continue;
    const own = ownName(unicode, glyph, used);
    codes.push(`dup ${code} /${own} put`);
    glyphs.push(`/${own} ${glyph}`);
    if (unicode.length !== 1 || own.includes('.')) texts.push(`/${own} <${hexOf(unicode)}>`);
  }
  const box = (font.descriptor?.numbers('FontBBox', 4) ?? [0, 0, 0, 0]).map(value => value / 1000);
  return [
    `${name} << /FontType 42 /FontName ${psNameLiteral(font.baseFont)} /PaintType 0 /FontMatrix [1 0 0 1 0 0]`,
    `/FontBBox [${box.join(' ')}] /Encoding 256 array 0 1 255 {1 index exch /.notdef put} for`,
    ...codes,
    '/CharStrings << /.notdef 0',
    ...glyphs,
    '>>',
    // PDF converters recognize single characters by the names of their glyphs, and all others by this
    // dictionary.
    '/FontInfo << /GlyphNames2Unicode <<',
    ...texts,
    '>> >>',
    `/sfnts ${program} >> definefont pop`,
  ];
}

/** Returns a unique name that tells programs the text of a glyph, unless it is too long for some of them. */
export function ownName(text: string, code: number, used: Set<string>): string {
  const plain = text && text.length <= 7 ? `uni${hexOf(text)}` : `g${code}`;
  const own = used.has(plain) ? `${plain}.${code}` : plain;
  used.add(own);
  return own;
}

const hexOf = (text: string) =>
  Array.from({ length: text.length }, (_, i) =>
    text.charCodeAt(i).toString(16).toUpperCase().padStart(4, '0'),
  ).join('');

/** Returns a TrueType file as an array of strings. A string may only end where a table or glyph ends. */
export function fileInStrings(font: SfntFont): string {
  const { b, tables, numGlyphs } = font;
  const ends = [b.length];
  for (const [tag, { offset, length }] of tables)
    for (let at = 0; at < (tag === 'glyf' ? 1 : length); at += LONGEST) ends.push(offset + at);
  const glyphs = tables.get('glyf')!.offset;
  for (let glyph = 0; glyph < numGlyphs; glyph++) ends.push(glyphs + (font.glyphOffset(glyph)?.end ?? 0));
  ends.sort((a, c) => a - c);
  const strings: string[] = [];
  let start = 0;
  ends.forEach((end, i) => {
    if (end === start || ends[i + 1] - start <= LONGEST) return;
    // Each string needs an extra byte at its end.
    const bytes = new Uint8Array(end - start + 1);
    bytes.set(b.subarray(start, end));
    strings.push(`<~${ascii85Encode(bytes)}`);
    start = end;
  });
  return `[${strings.join('\n')}]`;
}
