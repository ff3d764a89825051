import { viewOf } from './font-tables';
import type { ClusterGlyph, ComposedGlyph, OutlineFont } from './outline-font';

/** A glyph in the new file. Lengths are in font units. */
interface WrittenGlyph {
  data: Uint8Array;
  advance: number;
}

/** Flags of the components of a composite glyph. */
const PART = { words: 1, offsets: 2, scale: 8, more: 32, twoScales: 64, matrix: 128 };
/** Offset of the first component, and the size of one without scaling. */
const PARTS = 10;
const MOVED_PART = 8;
/** Tables for the hinting instructions, which keep small text sharp on screens. */
const INSTRUCTIONS = ['cvt ', 'fpgm', 'prep'];

/**
 * Creates a TrueType font from glyphs of another font, numbered from 1. Combined ones, such as a letter with
 * accents, become composite glyphs that refer to the original ones.
 */
export function writeTrueType(font: OutlineFont, wanted: readonly ComposedGlyph[]): Uint8Array {
  const glyphs = new GlyphWriter(font, wanted.length);
  glyphs.addOwn(0);
  for (const glyph of wanted) glyphs.add(glyph);
  const written = glyphs.finish();

  const hmtx = new DataView(new ArrayBuffer(4 * written.length));
  const loca = new DataView(new ArrayBuffer(4 * written.length + 4));
  let end = 0;
  written.forEach(({ data, advance }, i) => {
    hmtx.setUint16(4 * i, advance);
    hmtx.setInt16(4 * i + 2, data.length ? viewOf(data).getInt16(2) : 0);
    end += padded(data.length);
    loca.setUint32(4 * i + 4, end);
  });
  const glyf = new Uint8Array(end);
  written.forEach(({ data }, i) => {
    glyf.set(data, loca.getUint32(4 * i));
  });

  const [head, hhea, maxp] = ['head', 'hhea', 'maxp'].map(tag => font.table(tag)!);
  viewOf(head).setUint32(8, 0);
  viewOf(head).setInt16(50, 1);
  viewOf(hhea).setUint16(34, written.length);
  viewOf(maxp).setUint16(4, written.length);
  raiseLimits(maxp, glyphs.mostParts);
  const tables: Record<string, Uint8Array> = { glyf, head, hhea, maxp };
  tables.hmtx = new Uint8Array(hmtx.buffer);
  tables.loca = new Uint8Array(loca.buffer);
  for (const tag of INSTRUCTIONS) {
    const table = font.table(tag);
    if (table) tables[tag] = table;
  }
  return fontFile(tables);
}

/** Copies glyphs from a font, including their components. */
class GlyphWriter {
  mostParts = 1;
  private readonly font: OutlineFont;
  private readonly glyf: Uint8Array;
  /** Returns the offset of a glyph in the font's `glyf` table. */
  private readonly places: (glyph: number) => number;
  private readonly written: WrittenGlyph[] = [];
  /** New numbers of the components, which follow the requested glyphs. */
  private readonly parts = new Map<number, number>();
  private readonly firstPart: number;

  constructor(font: OutlineFont, count: number) {
    const loca = viewOf(font.table('loca')!);
    const isLong = viewOf(font.table('head')!).getInt16(50) === 1;
    this.font = font;
    this.glyf = font.table('glyf')!;
    this.places = glyph => (isLong ? loca.getUint32(4 * glyph) : 2 * loca.getUint16(2 * glyph));
    this.firstPart = count + 1;
  }

  /** Adds an unchanged glyph of the font, optionally with another width. */
  addOwn(id: number, advance = this.font.advance(id)): void {
    const data = this.own(id).slice();
    const view = viewOf(data);
    for (const at of partsOf(data)) view.setUint16(at + 2, this.part(view.getUint16(at + 2)));
    this.push(data, advance);
  }

  add({ parts, advance }: ComposedGlyph): void {
    const inked = parts.filter(({ id }) => this.own(id).length);
    const [first] = inked;
    this.mostParts = Math.max(this.mostParts, inked.length);
    if (inked.length === 1 && !first.x && !first.y) this.addOwn(first.id, advance);
    else this.push(inked.length ? this.compose(inked) : new Uint8Array(), advance);
  }

  /** Returns all glyphs, with the components at the end. */
  finish(): readonly WrittenGlyph[] {
    // Adding a component may add further ones.
    for (const id of this.parts.keys()) this.addOwn(id);
    return this.written;
  }

  private push(data: Uint8Array, advance: number): void {
    this.written.push({ data, advance: Math.round(advance * this.font.unitsPerEm) });
  }

  private own(id: number): Uint8Array {
    return this.glyf.subarray(this.places(id), this.places(id + 1));
  }

  private part(id: number): number {
    const { parts, firstPart } = this;
    if (!parts.has(id)) parts.set(id, firstPart + parts.size);
    return parts.get(id)!;
  }

  private compose(placed: readonly ClusterGlyph[]): Uint8Array {
    const { unitsPerEm } = this.font;
    const data = new Uint8Array(PARTS + MOVED_PART * placed.length);
    const view = viewOf(data);
    const box = [32767, 32767, -32768, -32768];
    placed.forEach(({ id, x, y }, i) => {
      const at = PARTS + MOVED_PART * i;
      const [dx, dy] = [Math.round(x * unitsPerEm), Math.round(-y * unitsPerEm)];
      view.setUint16(at, PART.words | PART.offsets | (i < placed.length - 1 ? PART.more : 0));
      view.setUint16(at + 2, this.part(id));
      view.setInt16(at + 4, dx);
      view.setInt16(at + 6, dy);
      const part = viewOf(this.own(id));
      [dx, dy, dx, dy].forEach((shift, k) => {
        box[k] = (k < 2 ? Math.min : Math.max)(box[k], part.getInt16(2 + 2 * k) + shift);
      });
    });
    view.setInt16(0, -1);
    box.forEach((value, k) => {
      view.setInt16(2 + 2 * k, value);
    });
    return data;
  }
}

/** Returns the offsets of the components in a composite glyph. */
function partsOf(data: Uint8Array): number[] {
  const view = viewOf(data);
  if (!data.length || view.getInt16(0) >= 0) return [];
  const found: number[] = [];
  for (let at = PARTS, flags = PART.more; flags & PART.more; ) {
    flags = view.getUint16(at);
    found.push(at);
    at += flags & PART.words ? 8 : 6;
    if (flags & PART.scale) at += 2;
    else if (flags & PART.twoScales) at += 4;
    else if (flags & PART.matrix) at += 8;
  }
  return found;
}

/** Raises the limits in the `maxp` table, so that programs reserve enough memory for the composite glyphs. */
function raiseLimits(maxp: Uint8Array, mostParts: number): void {
  if (maxp.length < 32) return;
  const view = viewOf(maxp);
  const raise = (at: number, value: number) =>
    view.setUint16(at, Math.min(0xffff, Math.max(view.getUint16(at), value)));
  const points = Math.max(view.getUint16(6), view.getUint16(10));
  const contours = Math.max(view.getUint16(8), view.getUint16(12));
  raise(10, mostParts * points);
  raise(12, mostParts * contours);
  raise(28, mostParts);
  // Components that have components themselves are now one level deeper.
  raise(30, view.getUint16(30) + 1);
}

const padded = (length: number) => Math.ceil(length / 4) * 4;

/** Creates a font file from tables, sorted by name. */
function fontFile(tables: Readonly<Record<string, Uint8Array>>): Uint8Array {
  const entries = Object.entries(tables).sort(([a], [b]) => (a < b ? -1 : 1));
  const start = 12 + 16 * entries.length;
  const bytes = new Uint8Array(entries.reduce((sum, [, { length }]) => sum + padded(length), start));
  const view = viewOf(bytes);
  const power = 31 - Math.clz32(entries.length);
  view.setUint32(0, 0x10000);
  [entries.length, 16 << power, power, 16 * (entries.length - (1 << power))].forEach((value, i) => {
    view.setUint16(4 + 2 * i, value);
  });
  let at = start;
  let head = 0;
  entries.forEach(([tag, table], i) => {
    const entry = 12 + 16 * i;
    if (tag === 'head') head = at;
    bytes.set(table, at);
    for (let k = 0; k < 4; k++) bytes[entry + k] = tag.charCodeAt(k);
    const end = at + padded(table.length);
    [sumOf(view, at, end), at, table.length].forEach((value, k) => {
      view.setUint32(entry + 4 + 4 * k, value);
    });
    at = end;
  });
  // Makes the checksum of the whole file the fixed value that the format requires.
  view.setUint32(head + 8, 0xb1b0afba - sumOf(view, 0, at));
  return bytes;
}

function sumOf(view: DataView, start: number, end: number): number {
  let sum = 0;
  for (let at = start; at < end; at += 4) sum = (sum + view.getUint32(at)) >>> 0;
  return sum;
}
