import { roundTo } from '../../base/numbers';
import type { GradientPaint, SolidPaint } from '../../core/document/paint-types';
import { colorOfInks } from '../../engines/paint/chosen-color';
import { hexToRgb, rgbToCmyk, rgbToHex } from '../../engines/paint/color';
import { isGradientPaint } from '../../engines/paint/gradient';
import type { LibrarySwatch } from './library-swatch';
import { readLibrarySwatches } from './read-library-swatch';

/**
 * The binary exchange format for swatches: a header, then colors, gradients and markers for the start and end
 * of color groups. All numbers are big-endian.
 */
const MAGIC = 'TQWX';
const VERSION = 1;
const HEADER_SIZE = 12;
const ENTRY = { color: 1, groupStart: 2, groupEnd: 3, gradient: 4 } as const;
const KINDS = ['process', 'global', 'spot'] as const;
const MODELS = ['rgb', 'cmyk', 'gray', 'lab'] as const;
const MOST_TEXT = 0xffff;

/** Writes colors and gradients. The format doesn't support other paints. */
export function writeSwatchExchange(swatches: readonly LibrarySwatch[]): Uint8Array<ArrayBuffer> {
  const kept = swatches.filter(({ paint }) => paint.type === 'solid' || hasStops(paint));
  const groups = new Map<string, LibrarySwatch[]>();
  for (const swatch of kept) {
    const { group = '' } = swatch;
    const members = groups.get(group);
    if (members) members.push(swatch);
    else groups.set(group, [swatch]);
  }
  const named = [...groups.keys()].filter(name => name).length;
  const file = new SwatchFileWriter();
  for (const letter of MAGIC) file.u8(letter.charCodeAt(0));
  file.u16(VERSION);
  file.u16(0);
  file.u32(kept.length + 2 * named);
  for (const [group, members] of groups) {
    if (group) {
      file.u8(ENTRY.groupStart);
      file.str(group);
    }
    for (const swatch of members) writeSwatch(file, swatch);
    if (group) file.u8(ENTRY.groupEnd);
  }
  return file.result();
}

export function isSwatchExchange(bytes: Uint8Array): boolean {
  return bytes.length >= HEADER_SIZE && String.fromCharCode(...bytes.subarray(0, 4)) === MAGIC;
}

/** Reads the swatches of an exchange file. Throws an error with the reason if it is invalid. */
export function readSwatchExchange(bytes: Uint8Array): { swatches: LibrarySwatch[] } {
  if (!isSwatchExchange(bytes)) throw new Error('Not a swatch exchange file');
  const file = new SwatchFileReader(bytes);
  file.at = MAGIC.length;
  const version = file.u16();
  if (version !== VERSION) throw new Error(`Unsupported swatch file version ${version}`);
  file.u16();
  const count = file.u32();
  const entries: unknown[] = [];
  let group = '';
  for (let i = 0; i < count; i++) {
    const type = file.u8();
    if (type === ENTRY.groupStart) group = file.str();
    else if (type === ENTRY.groupEnd) group = '';
    else if (type === ENTRY.color) entries.push({ ...readColor(file), group });
    else if (type === ENTRY.gradient) entries.push({ ...readGradient(file), group });
    else throw new Error(`Unknown swatch entry type ${type}`);
  }
  return { swatches: readLibrarySwatches(entries) };
}

function hasStops(paint: LibrarySwatch['paint']): boolean {
  return isGradientPaint(paint) && paint.stops.length > 0;
}

function writeSwatch(file: SwatchFileWriter, swatch: LibrarySwatch): void {
  if (swatch.paint.type === 'solid') writeColor(file, swatch, swatch.paint);
  else writeGradient(file, swatch.name, swatch.paint as GradientPaint);
}

function writeColor(file: SwatchFileWriter, swatch: LibrarySwatch, { color, cmyk }: SolidPaint): void {
  const { name, global, spot, mode, spotCmyk } = swatch;
  const model = mode === 'cmyk' || mode === 'gray' ? mode : 'rgb';
  file.u8(ENTRY.color);
  file.str(name);
  file.u8(KINDS.indexOf(spot ? 'spot' : global ? 'global' : 'process'));
  file.u8(MODELS.indexOf(model));
  const { r, g, b } = hexToRgb(color);
  if (model === 'cmyk') {
    const { c, m, y, k } = spotCmyk ?? cmyk ?? rgbToCmyk({ r, g, b });
    for (const ink of [c, m, y, k]) file.f32((ink ?? 0) / 100);
  } else if (model === 'gray') file.f32((0.2126 * r + 0.7152 * g + 0.0722 * b) / 255);
  else for (const channel of [r, g, b]) file.f32(channel / 255);
  file.rgb(color);
}

function writeGradient(file: SwatchFileWriter, name: string, paint: GradientPaint): void {
  file.u8(ENTRY.gradient);
  file.str(name);
  file.u8(paint.type === 'radial' ? 1 : 0);
  file.f32(paint.angle ?? 0);
  file.f32((paint.type === 'radial' && paint.aspect) || 1);
  file.u16(paint.stops.length);
  for (const { offset, midpoint = 0.5, opacity = 1, color } of paint.stops) {
    for (const value of [offset, midpoint, opacity]) file.f32(value);
    file.rgb(color);
  }
}

function readColor(file: SwatchFileReader): object {
  const name = file.str();
  const kind = KINDS[file.u8()];
  const model = MODELS[file.u8()];
  const values = Array.from({ length: model === 'cmyk' ? 4 : model === 'gray' ? 1 : 3 }, () => file.f32());
  const [c, m, y, k] = values.map(value => roundTo(value * 100, 4));
  const color = file.rgb();
  // Keep the CMYK values only if they give the same color with this document's profile.
  const mixed = model === 'cmyk' && colorOfInks({ c, m, y, k });
  return {
    name,
    paint: { type: 'solid', ...(mixed && mixed.color === color ? mixed : { color }) },
    global: kind === 'global' || kind === 'spot',
    spot: kind === 'spot',
    ...((model === 'cmyk' || model === 'gray') && { mode: model }),
    ...(kind === 'spot' && model === 'cmyk' && { spotCmyk: { c, m, y, k } }),
  };
}

function readGradient(file: SwatchFileReader): object {
  const name = file.str();
  const type = file.u8() === 1 ? 'radial' : 'linear';
  const [angle, aspect] = [file.f32(), file.f32()];
  const stops = Array.from({ length: file.u16() }, () => {
    const [offset, midpoint, opacity] = [file.f32(), file.f32(), file.f32()];
    const isBent = Math.abs(midpoint - 0.5) > 0.0001;
    return { offset, color: file.rgb(), opacity, ...(isBent && { midpoint }) };
  });
  const isOval = type === 'radial' && Math.abs(aspect - 1) > 0.0001;
  return { name, paint: { type, angle, stops, ...(isOval && { aspect }) } };
}

/** A byte buffer that grows as needed. */
export class SwatchFileWriter {
  private bytes = new Uint8Array(1024);
  private view = new DataView(this.bytes.buffer);
  private length = 0;

  u8(value: number): void {
    const at = this.next(1);
    this.view.setUint8(at, value);
  }

  u16(value: number): void {
    const at = this.next(2);
    this.view.setUint16(at, value);
  }

  u32(value: number): void {
    const at = this.next(4);
    this.view.setUint32(at, value);
  }

  /** Writes 0 for NaN and infinite values. */
  f32(value: number): void {
    const at = this.next(4);
    this.view.setFloat32(at, Number.isFinite(value) ? value : 0);
  }

  /** Writes at most 65,535 bytes of a text. */
  str(text: string): void {
    const encoded = new Uint8Array(Math.min(MOST_TEXT, 3 * text.length));
    // A character that doesn't fit completely is left out.
    const { written } = new TextEncoder().encodeInto(text, encoded);
    this.u16(written);
    const at = this.next(written);
    this.bytes.set(encoded.subarray(0, written), at);
  }

  rgb(color: string): void {
    const { r, g, b } = hexToRgb(color);
    for (const channel of [r, g, b]) this.u8(channel);
  }

  result(): Uint8Array<ArrayBuffer> {
    return this.bytes.slice(0, this.length);
  }

  /** Reserves space for more bytes and returns its offset. May replace the buffer. */
  private next(count: number): number {
    const at = this.length;
    this.length += count;
    if (this.length > this.bytes.length) {
      const larger = new Uint8Array(Math.max(2 * this.bytes.length, this.length));
      larger.set(this.bytes);
      this.bytes = larger;
      this.view = new DataView(larger.buffer);
    }
    return at;
  }
}

/** Reads a byte array, starting at `at`. */
class SwatchFileReader {
  at = 0;
  private readonly bytes: Uint8Array;
  private readonly view: DataView;

  constructor(bytes: Uint8Array) {
    this.bytes = bytes;
    this.view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  }

  u8(): number {
    return this.view.getUint8(this.next(1));
  }

  u16(): number {
    return this.view.getUint16(this.next(2));
  }

  u32(): number {
    return this.view.getUint32(this.next(4));
  }

  /** Rounds to the precision of a 32-bit float, so that 0.3 is read as 0.3. */
  f32(): number {
    return Number(this.view.getFloat32(this.next(4)).toPrecision(7));
  }

  str(): string {
    const length = this.u16();
    const at = this.next(length);
    return new TextDecoder().decode(this.bytes.subarray(at, at + length));
  }

  rgb(): string {
    const [r, g, b] = [this.u8(), this.u8(), this.u8()];
    return rgbToHex({ r, g, b });
  }

  private next(count: number): number {
    const { at } = this;
    if (at + count > this.bytes.length) throw new Error('Truncated swatch file');
    this.at += count;
    return at;
  }
}
