import { getOrMake } from '../../../base/get-or-make';
import type { Bitmaps, Jbig2Bitmap } from './bitmaps';
import { damaged, type Jbig2BitReader } from './reader';

/** The position of a template pixel, relative to the pixel that is decoded. */
export type Offset = readonly [x: number, y: number];

/** The movable pixels of each template, with their bit in the context and their default position. */
const MOVABLE: readonly (readonly (readonly [bit: number, x: number, y: number])[])[] = [
  [
    [4, 3, -1],
    [10, -3, -1],
    [11, 2, -2],
    [15, -2, -2],
  ],
  [[3, 3, -1]],
  [[2, 2, -1]],
  [[4, 2, -1]],
];

/** Returns how many pixels of a template can be moved. */
export const movableCount = (template: number): number => MOVABLE[template].length;

/** Reads where the movable pixels are. */
export const readOffsets = (reader: Jbig2BitReader, count: number): Offset[] =>
  Array.from({ length: count }, () => [reader.signedByte(), reader.signedByte()]);

export interface GenericOptions {
  template: number;
  moved: readonly Offset[];
  /** Whether rows may be equal to the one above. */
  typicalRows?: boolean;
  /** Pixels that are not in the data and stay white. */
  skip?: Jbig2Bitmap;
}

export interface RefinementOptions {
  template: number;
  moved: readonly Offset[];
  typicalRows?: boolean;
}

/** How many bytes may be read beyond the end of the data. */
const MOST_MISSING = 16;

/**
 * The state of the arithmetic decoder, which all bitmaps and numbers of a segment share. Each name has its
 * own contexts.
 */
export class Jbig2ArithState {
  private readonly bitmaps: Bitmaps;
  private readonly contexts = new Map<string, number>();

  constructor(bitmaps: Bitmaps) {
    this.bitmaps = bitmaps;
  }

  /** Returns a decoder for the rest of a segment. */
  static begin(bitmaps: Bitmaps, reader: Jbig2BitReader): Jbig2ArithState {
    const arithmetic = new Jbig2ArithState(bitmaps);
    arithmetic.start(reader);
    return arithmetic;
  }

  /** Continues with the next `length` bytes, by default all that are left. Keeps the contexts. */
  start(reader: Jbig2BitReader, length = Number.POSITIVE_INFINITY): void {
    const from = reader.align();
    const end = Math.max(from, Math.min(from + length, reader.end));
    this.bitmaps.engine.startDecoding(reader.stream.at + from, reader.stream.at + end);
  }

  /** Decodes the next integer of a kind; null at the end of a list. */
  integer(kind: string): number | null {
    this.checkEnd();
    const value = this.bitmaps.engine.decodeInteger(this.contextsOf(kind, 512));
    return Number.isNaN(value) ? null : value;
  }

  symbolId(bits: number): number {
    this.checkEnd();
    return this.bitmaps.engine.decodeSymbolId(this.contextsOf('symbols', 2 ** (bits + 1)), bits);
  }

  /** Decodes a bitmap. Rows beyond the end of the data stay white. */
  generic(width: number, height: number, options: GenericOptions): Jbig2Bitmap {
    const { template, moved, typicalRows = false, skip } = options;
    const { engine } = this.bitmaps;
    const bitmap = this.bitmaps.create(width, height);
    this.bitmaps.spend(width * height);
    engine.setTemplate(template);
    MOVABLE[template].forEach(([bit, usualX, usualY], i) => {
      const [x, y] = moved[i] ?? [usualX, usualY];
      if (x !== usualX || y !== usualY) engine.movePixel(bit, x, y);
    });
    const contexts = this.contextsOf(...GENERIC);
    engine.decodeGeneric(bitmap.at, contexts, typicalRows, skip?.at ?? 0);
    return bitmap;
  }

  /** Decodes a bitmap that is similar to another one, which is moved by (dx, dy). */
  refine(
    width: number,
    height: number,
    reference: Jbig2Bitmap,
    dx: number,
    dy: number,
    options: RefinementOptions,
  ): Jbig2Bitmap {
    const { template, moved, typicalRows = false } = options;
    const { engine } = this.bitmaps;
    const bitmap = this.bitmaps.create(width, height);
    this.bitmaps.spend(width * height * REFINEMENT_WORK);
    const [[x1, y1], [x2, y2]] = moved.length === 2 ? moved : [UPPER_LEFT, UPPER_LEFT];
    engine.moveRefinementPixels(x1, y1, x2, y2);
    const contexts = this.contextsOf(...REFINEMENT);
    engine.decodeRefinement(bitmap.at, reference.at, dx, dy, template, typicalRows, contexts);
    return bitmap;
  }

  private checkEnd(): void {
    if (this.bitmaps.engine.missingBytes() > MOST_MISSING) throw damaged('Unexpected end of data');
  }

  private contextsOf(name: string, size: number): number {
    return getOrMake(this.contexts, name, () => this.bitmaps.engine.take(size));
  }
}

/** How many times as long it takes to refine a pixel as to decode one. */
const REFINEMENT_WORK = 32;

const GENERIC = ['generic', 2 ** 16] as const;
const REFINEMENT = ['refinement', 2 ** 13] as const;
const UPPER_LEFT: Offset = [-1, -1];
