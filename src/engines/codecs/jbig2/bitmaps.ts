import type { CodecEngine } from '../codec-engine';
import { MOST_BYTES, MOST_SIDE } from '../limits';
import { damaged, type Jbig2BitReader } from './reader';

/** A black-and-white picture in the engine's memory. */
export interface Jbig2Bitmap {
  readonly at: number;
  readonly width: number;
  readonly height: number;
}

/** How a bitmap is drawn on another one. All higher numbers also replace. */
export const OR = 0;
export const REPLACE = 4;

/** The maximum number of pixels to decode for a picture. This takes seconds, and no scan has as many. */
const MOST_WORK = 2 ** 32;

/** The maximum memory for all bitmaps of a picture, in bytes. */
const MOST_MEMORY = 2 * MOST_BYTES;

/** Creates and combines the bitmaps of a picture. */
export class Bitmaps {
  readonly engine: CodecEngine;
  private work = 0;
  private memory = 0;

  constructor(engine: CodecEngine) {
    this.engine = engine;
  }

  create(width: number, height: number, isBlack = false): Jbig2Bitmap {
    const bytes = Math.ceil(width / 8) * height;
    this.memory += bytes;
    if (Math.max(width, height) > MOST_SIDE || bytes > MOST_BYTES || this.memory > MOST_MEMORY)
      throw damaged('Too large');
    const at = this.engine.newBitmap(width, height);
    if (isBlack) this.engine.blacken(at, 0);
    return { at, width, height };
  }

  /** Draws a bitmap on another one. Parts outside are ignored. */
  put(target: Jbig2Bitmap, source: Jbig2Bitmap, x: number, y: number, operator: number): void {
    this.spend(64);
    const isOutside =
      x >= target.width || y >= target.height || x + source.width <= 0 || y + source.height <= 0;
    if (isOutside) return;
    // The engine processes eight pixels at a time.
    this.spend((Math.min(source.width, target.width) * Math.min(source.height, target.height)) / 8);
    this.engine.compose(target.at, source.at, x, y, operator);
  }

  /** Returns a part of a bitmap. Areas outside the bitmap are white. */
  cut(source: Jbig2Bitmap, x: number, y: number, width: number, height: number): Jbig2Bitmap {
    const part = this.create(width, height);
    this.put(part, source, -x, -y, REPLACE);
    return part;
  }

  /** Splits a row of bitmaps. */
  cutApart(source: Jbig2Bitmap, widths: readonly number[]): Jbig2Bitmap[] {
    let x = 0;
    return widths.map(width => {
      x += width;
      return this.cut(source, x - width, 0, width, source.height);
    });
  }

  /** Decodes a bitmap in fax codes of group 4, and moves the reader to its end. */
  fax(reader: Jbig2BitReader, width: number, height: number): Jbig2Bitmap {
    const bitmap = this.create(width, height);
    const from = reader.align();
    const { engine } = this;
    const [, , stride, rows] = new Int32Array(engine.memory.buffer, bitmap.at, 4);
    if (width && height) {
      engine.decodeFax(reader.stream.at + from, reader.end - from, -1, width, height, 2, rows, stride);
      reader.skip(engine.faxConsumed());
    }
    return bitmap;
  }

  /** Returns the rows of a bitmap in the engine's memory. `stride` is the number of bytes per row. */
  rows(bitmap: Jbig2Bitmap): { bytes: Uint8Array; stride: number } {
    const { buffer } = this.engine.memory;
    const [, , stride, at] = new Int32Array(buffer, bitmap.at, 4);
    return { bytes: new Uint8Array(buffer, at, stride * bitmap.height), stride };
  }

  /** Counts work. Throws if a file needs far too much, which means that it is damaged. */
  spend(pixels: number): void {
    this.work += pixels;
    if (this.work > MOST_WORK) throw damaged('Too much work');
  }
}
