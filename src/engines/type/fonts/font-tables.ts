import type { OutlineFont } from './outline-font';

const POSTSCRIPT_NAME = 6;

export const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

/** Returns the PostScript name from a font's `name` table, or null. */
export function postscriptNameIn(names: DataView): string | null {
  const strings = names.getUint16(4);
  for (let at = 6; at < 6 + 12 * names.getUint16(2); at += 12) {
    if (names.getUint16(at + 6) !== POSTSCRIPT_NAME) continue;
    const start = names.byteOffset + strings + names.getUint16(at + 10);
    // The name is ASCII. Removing zero bytes works for both one-byte and two-byte encodings.
    const letters = new Uint8Array(names.buffer, start, names.getUint16(at + 8)).filter(code => code > 0);
    return String.fromCharCode(...letters);
  }
  return null;
}

/** Bits in the `OS/2` table that forbid embedding, subsetting, or embedding outlines. */
const RIGHTS = { kind: 0xf, restricted: 2, noSubset: 0x100, onlyBitmaps: 0x200 };

/** Whether a subset of the font may be embedded in files. */
export function mayBeEmbedded(font: OutlineFont): boolean {
  const table = font.table('OS/2');
  const rights = table ? viewOf(table).getUint16(8) : 0;
  return (rights & RIGHTS.kind) !== RIGHTS.restricted && !(rights & (RIGHTS.noSubset | RIGHTS.onlyBitmaps));
}

/** Whether a font has colored glyphs. */
export function isColored(font: OutlineFont): boolean {
  return font.hasPictures || ['COLR', 'SVG '].some(tag => font.table(tag));
}

/** Metrics of a whole font. Lengths are in thousandths of an em. */
export interface FontMetrics {
  /** Left, bottom, right, and top of the box around all glyphs. */
  box: number[];
  ascent: number;
  descent: number;
  capHeight: number;
  /** In degrees counterclockwise, so italics have negative values. */
  italicAngle: number;
  isMonospaced: boolean;
}

/** Reads the metrics of a font. Missing tables count as 0. */
export function fontMetrics(font: OutlineFont): FontMetrics {
  const reader = (tag: string) => {
    const table = font.table(tag);
    const view = table && viewOf(table);
    return (at: number) => (view && view.byteLength >= at + 2 ? view.getInt16(at) : 0);
  };
  const [head, hhea, os2, post] = ['head', 'hhea', 'OS/2', 'post'].map(reader);
  const scaled = (value: number) => Math.round((value * 1000) / font.unitsPerEm);
  const ascent = scaled(hhea(4));
  return {
    box: [36, 38, 40, 42].map(at => scaled(head(at))),
    ascent,
    descent: scaled(hhea(6)),
    // Version 1 of the table has no cap height.
    capHeight: (os2(0) >= 2 && scaled(os2(88))) || ascent,
    italicAngle: post(4),
    isMonospaced: post(12) !== 0 || post(14) !== 0,
  };
}
