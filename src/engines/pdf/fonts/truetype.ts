import { once } from '../../../base/once';
import type { Matrix } from '../../../core/geometry/types';
import { byteText } from '../objects/lexer';
import { type CffFont, readCff } from './cff';
import { type CharMap, readCmaps } from './char-maps';
import { type GlyphCommand, GlyphWork, transformGlyph } from './glyph-pen';
import numberedNames from './tables/numbered-names.txt?raw';
import { readTable } from './tables/read-table';
import { contourToPath } from './truetype-contour';

interface Table {
  offset: number;
  length: number;
}

/** A TrueType or OpenType font program. In PDF files, some of its tables are usually missing. */
export class SfntFont {
  readonly b: Uint8Array;
  readonly dv: DataView;
  readonly tables = new Map<string, Table>();
  readonly unitsPerEm: number;
  readonly indexToLoc: number;
  readonly numGlyphs: number;
  /** The font program for glyphs with cubic curves. */
  readonly cff: CffFont | null;
  /** Maps from characters to glyphs, by platform and encoding, such as `3,1`. */
  readonly cmaps: ReadonlyMap<string, CharMap>;
  readonly post: ReadonlyMap<string, number>;

  /** Throws if the data end within the first tables. */
  constructor(bytes: Uint8Array) {
    this.b = bytes;
    this.dv = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
    const { dv, tables } = this;
    // Use the first font of a collection.
    const start = this.tag(0) === 'ttcf' ? dv.getUint32(12) : 0;
    const count = dv.getUint16(start + 4);
    for (let at = start + 12; at < start + 12 + 16 * count && at + 16 <= bytes.length; at += 16) {
      const offset = dv.getUint32(at + 8);
      const length = Math.min(dv.getUint32(at + 12), bytes.length - offset);
      if (length >= 0) tables.set(this.tag(at), { offset, length });
    }
    const head = tables.get('head');
    this.unitsPerEm = (head && dv.getUint16(head.offset + 18)) || 1000;
    this.indexToLoc = head ? dv.getInt16(head.offset + 50) : 0;
    const maxp = tables.get('maxp');
    this.numGlyphs = maxp ? dv.getUint16(maxp.offset + 4) : 0;
    this.cff = this.readCff();
    this.cmaps = readCmaps(dv, tables.get('cmap')?.offset ?? -1);
    this.post = this.readPost();
  }

  /** Maps glyph coordinates to a font of size 1. */
  get matrix(): Matrix {
    const scale = 1 / this.unitsPerEm;
    return [scale, 0, 0, scale, 0, 0];
  }

  tag(at: number): string {
    return byteText(this.b, at, at + 4);
  }

  cmap(platform: number, encoding: number): CharMap | null {
    return this.cmaps.get(`${platform},${encoding}`) ?? null;
  }

  private readCff(): CffFont | null {
    const table = this.tables.get('CFF ');
    try {
      return table ? readCff(this.b.subarray(table.offset, table.offset + table.length)) : null;
    } catch {
      return null;
    }
  }

  /** Returns the glyphs by name, as far as the names can be read. */
  private readPost(): Map<string, number> {
    const names = new Map<string, number>();
    const table = this.tables.get('post');
    const { dv, b } = this;
    if (!table || table.length < 34 || dv.getUint32(table.offset) !== 0x20000) return names;
    const end = table.offset + table.length;
    const count = dv.getUint16(table.offset + 32);
    const own: string[] = [];
    for (let at = table.offset + 34 + 2 * count; at < end; at += 1 + b[at])
      own.push(byteText(b, at + 1, Math.min(at + 1 + b[at], end)));
    const usual = usualGlyphNames();
    for (let gid = 0; gid < count && table.offset + 36 + 2 * gid <= end; gid++) {
      const index = dv.getUint16(table.offset + 34 + 2 * gid);
      const name = usual[index] ?? own[index - usual.length];
      if (name) names.set(name, gid);
    }
    return names;
  }

  /** Returns where the outline of a glyph is in its table. */
  glyphOffset(gid: number): { start: number; end: number } | null {
    const loca = this.tables.get('loca');
    const size = this.indexToLoc ? 4 : 2;
    if (!loca || gid < 0 || (gid + 2) * size > loca.length) return null;
    const at = loca.offset + gid * size;
    const { dv } = this;
    return size === 4
      ? { start: dv.getUint32(at), end: dv.getUint32(at + 4) }
      : { start: 2 * dv.getUint16(at), end: 2 * dv.getUint16(at + 2) };
  }

  /** Returns the outline of a glyph, as far as it can be read. */
  glyphPath(gid: number): GlyphCommand[] {
    if (this.cff) return this.cff.glyphPath(gid);
    const path: GlyphCommand[] = [];
    try {
      this.draw(gid, 0, new GlyphWork(), path);
    } catch (error) {
      if (!(error instanceof RangeError)) throw error;
    }
    return path;
  }

  private draw(gid: number, depth: number, work: GlyphWork, path: GlyphCommand[]): void {
    const glyf = this.tables.get('glyf');
    const place = this.glyphOffset(gid);
    work.step();
    // In damaged tables, the end may precede the start. It isn't needed, since the glyph contains its own
    // length.
    if (!glyf || !place || place.end === place.start) return;
    const at = glyf.offset + place.start;
    if (at + 10 > this.b.length) return;
    const contours = this.dv.getInt16(at);
    if (contours >= 0) this.drawSimple(at + 10, contours, work, path);
    else if (depth < MOST_LEVELS) this.drawParts(at + 10, depth, work, path);
  }

  /** Draws a glyph that consists of other glyphs, which may be moved and scaled. */
  private drawParts(start: number, depth: number, work: GlyphWork, path: GlyphCommand[]): void {
    const { dv } = this;
    let at = start;
    const fixed = () => dv.getInt16((at += 2) - 2) / 16_384;
    for (let flags = MORE; flags & MORE; ) {
      flags = dv.getUint16(at);
      const gid = dv.getUint16(at + 2);
      const isWide = (flags & WIDE) > 0;
      let [dx, dy] = isWide
        ? [dv.getInt16(at + 4), dv.getInt16(at + 6)]
        : [dv.getInt8(at + 4), dv.getInt8(at + 5)];
      // Otherwise, these are the numbers of points that should meet.
      if (!(flags & OFFSETS)) [dx, dy] = [0, 0];
      at += isWide ? 8 : 6;
      const matrix = [1, 0, 0, 1, dx, dy];
      if (flags & 8) matrix[0] = matrix[3] = fixed();
      else if (flags & 64) [matrix[0], matrix[3]] = [fixed(), fixed()];
      else if (flags & 128) for (let i = 0; i < 4; i++) matrix[i] = fixed();
      const part: GlyphCommand[] = [];
      this.draw(gid, depth + 1, work, part);
      for (const command of transformGlyph(part, matrix)) {
        work.step();
        path.push(command);
      }
    }
  }

  private drawSimple(start: number, contours: number, work: GlyphWork, path: GlyphCommand[]): void {
    const { dv, b } = this;
    const ends = Array.from({ length: contours }, (_, i) => dv.getUint16(start + 2 * i));
    const count = contours ? ends[contours - 1] + 1 : 0;
    let at = start + 2 * contours;
    at += 2 + (contours ? dv.getUint16(at) : 0);
    const flags: number[] = [];
    while (flags.length < count) {
      work.step();
      const flag = dv.getUint8(at++);
      const times = flag & 8 ? dv.getUint8(at++) + 1 : 1;
      for (let i = 0; i < times; i++) flags.push(flag);
    }
    const coordinates = (short: number, same: number) => {
      let value = 0;
      return flags.slice(0, count).map(flag => {
        if (flag & short) value += flag & same ? dv.getUint8(at++) : -dv.getUint8(at++);
        else if (!(flag & same)) value += dv.getInt16((at += 2) - 2);
        return value;
      });
    };
    const xs = coordinates(2, 16);
    const ys = coordinates(4, 32);
    if (at > b.length) return;
    let first = 0;
    for (const end of ends) {
      // Stop if contours aren't in order, since the same points would be drawn repeatedly.
      if (end < first) return;
      const points = xs
        .slice(first, end + 1)
        .map((x, i) => ({ x, y: ys[first + i], isOn: (flags[first + i] & 1) > 0 }));
      contourToPath(points, path);
      first = end + 1;
    }
  }
}

const MOST_LEVELS = 7;

/** The flags of a part. */
const WIDE = 1;
const OFFSETS = 2;
const MORE = 32;

/** The names of the first glyphs in fonts that have them in the usual order. */
export const usualGlyphNames = once(() => readTable(numberedNames).get('TrueType')!);
