import type { OutlineFont } from './outline-font';

const POSTSCRIPT_NAME = 6;

export const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

/** The name in the table of a font's names by which programs know a face; null where it has none. */
export function postscriptNameIn(names: DataView): string | null {
  const strings = names.getUint16(4);
  for (let at = 6; at < 6 + 12 * names.getUint16(2); at += 12) {
    if (names.getUint16(at + 6) !== POSTSCRIPT_NAME) continue;
    const start = names.byteOffset + strings + names.getUint16(at + 10);
    // It has no letters beyond ASCII, in whichever way they are stored.
    const letters = new Uint8Array(names.buffer, start, names.getUint16(at + 8)).filter(code => code > 0);
    return String.fromCharCode(...letters);
  }
  return null;
}

/** The bits of a font by which its maker forbids to embed it, to take a part of it, or to embed its outlines. */
const RIGHTS = { kind: 0xf, restricted: 2, noSubset: 0x100, onlyBitmaps: 0x200 };

/** Whether files may hold some glyphs of a font. */
export function mayBeEmbedded(font: OutlineFont): boolean {
  const table = font.table('OS/2');
  const rights = table ? viewOf(table).getUint16(8) : 0;
  return (rights & RIGHTS.kind) !== RIGHTS.restricted && !(rights & (RIGHTS.noSubset | RIGHTS.onlyBitmaps));
}

/** Whether a font has letters in colors of its own. */
export function isColored(font: OutlineFont): boolean {
  return font.hasPictures || ['COLR', 'SVG '].some(tag => font.table(tag));
}

/** What a font says of itself as a whole, with lengths in thousandths of an em. */
export interface FontMetrics {
  /** Left, bottom, right and top of all its glyphs together. */
  box: number[];
  ascent: number;
  descent: number;
  capHeight: number;
  /** In degrees to the left, so that italics have less than 0. */
  italicAngle: number;
  isMonospaced: boolean;
}

/** Reads the metrics of a font; those of a table that it lacks are 0. */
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
    // Tables of the first version have none.
    capHeight: (os2(0) >= 2 && scaled(os2(88))) || ascent,
    italicAngle: post(4),
    isMonospaced: post(12) !== 0 || post(14) !== 0,
  };
}
