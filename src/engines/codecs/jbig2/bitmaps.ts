import type { CodecEngine } from '../codec-engine';
import { MOST_BYTES, MOST_SIDE } from '../limits';
import { damaged, type Jbig2Reader } from './reader';

/** A black and white picture in the engine's memory. */
export interface Bitmap {
  readonly at: number;
  readonly width: number;
  readonly height: number;
}

/** How a bitmap is put onto another; all higher numbers replace, too. */
export const OR = 0;
export const REPLACE = 4;

/** Part of a file, with its place in the engine's memory. */
export interface Stream {
  readonly bytes: Uint8Array;
  readonly at: number;
}

/** All pixels that one picture may decode: seconds of work, and more than any scan has. */
const MOST_WORK = 2 ** 32;

/** What all bitmaps of a picture may take together. */
const MOST_MEMORY = 2 * MOST_BYTES;

/** What becomes of bitmaps, each picture's in an engine of its own. */
export class Bitmaps {
  readonly engine: CodecEngine;
  private work = 0;
  private memory = 0;

  constructor(engine: CodecEngine) {
    this.engine = engine;
  }

  create(width: number, height: number, isBlack = false): Bitmap {
    const bytes = Math.ceil(width / 8) * height;
    this.memory += bytes;
    if (Math.max(width, height) > MOST_SIDE || bytes > MOST_BYTES || this.memory > MOST_MEMORY)
      throw damaged('Too large');
    const at = this.engine.newBitmap(width, height);
    if (isBlack) this.engine.blacken(at, 0);
    return { at, width, height };
  }

  /** Puts one bitmap onto another, of which only what lies within changes. */
  put(target: Bitmap, source: Bitmap, x: number, y: number, operator: number): void {
    this.spend(64);
    const isOutside =
      x >= target.width || y >= target.height || x + source.width <= 0 || y + source.height <= 0;
    if (isOutside) return;
    // Eight pixels at a time.
    this.spend((Math.min(source.width, target.width) * Math.min(source.height, target.height)) / 8);
    this.engine.compose(target.at, source.at, x, y, operator);
  }

  /** A part as a bitmap of its own, white where it reaches beyond the borders. */
  cut(source: Bitmap, x: number, y: number, width: number, height: number): Bitmap {
    const part = this.create(width, height);
    this.put(part, source, -x, -y, REPLACE);
    return part;
  }

  /** Cuts a row of bitmaps apart. */
  cutApart(source: Bitmap, widths: readonly number[]): Bitmap[] {
    let x = 0;
    return widths.map(width => {
      x += width;
      return this.cut(source, x - width, 0, width, source.height);
    });
  }

  /** A bitmap in the fax codes of group 4, of which it takes as many bytes as it needs. */
  fax(stream: Stream, reader: Jbig2Reader, width: number, height: number): Bitmap {
    const bitmap = this.create(width, height);
    const from = reader.align();
    const { engine } = this;
    const [, , stride, rows] = new Int32Array(engine.memory.buffer, bitmap.at, 4);
    if (width && height) {
      engine.decodeFax(stream.at + from, reader.end - from, -1, width, height, 2, rows, stride);
      reader.skip(engine.faxConsumed());
    }
    return bitmap;
  }

  /** The rows of a bitmap as bytes in the engine's memory, each row so many bytes after the last. */
  rows(bitmap: Bitmap): { bytes: Uint8Array; stride: number } {
    const { buffer } = this.engine.memory;
    const [, , stride, at] = new Int32Array(buffer, bitmap.at, 4);
    return { bytes: new Uint8Array(buffer, at, stride * bitmap.height), stride };
  }

  /** Counts work; a file that asks for far too much is damaged. */
  spend(pixels: number): void {
    this.work += pixels;
    if (this.work > MOST_WORK) throw damaged('Too much work');
  }
}
