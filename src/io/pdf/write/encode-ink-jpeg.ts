import { GrowingBytes } from '../../../base/growing-bytes';
import { clamp } from '../../../base/numbers';
import { timeSlices } from '../../../base/time-slices';
import type { Rect } from '../../../core/geometry/types';

/** The zigzag order in which the frequencies of a block are written. */
const ZIGZAG = [
  0, 1, 8, 16, 9, 2, 3, 10, 17, 24, 32, 25, 18, 11, 4, 5, 12, 19, 26, 33, 40, 48, 41, 34, 27, 20, 13, 6, 7,
  14, 21, 28, 35, 42, 49, 56, 57, 50, 43, 36, 29, 22, 15, 23, 30, 37, 44, 51, 58, 59, 52, 45, 38, 31, 39, 46,
  53, 60, 61, 54, 47, 55, 62, 63,
];
/** The standard quantization table for brightness, row by row. */
const BRIGHTNESS_STEPS = [
  16, 11, 10, 16, 24, 40, 51, 61, 12, 12, 14, 19, 26, 58, 60, 55, 14, 13, 16, 24, 40, 57, 69, 56, 14, 17, 22,
  29, 51, 87, 80, 62, 18, 22, 37, 56, 68, 109, 103, 77, 24, 35, 55, 64, 81, 104, 113, 92, 49, 64, 78, 87, 103,
  121, 120, 101, 72, 92, 95, 98, 112, 100, 103, 99,
];
/** The standard quantization table for color. Missing values are 99. */
const COLOR_STEPS = [
  [17, 18, 24, 47],
  [18, 21, 26, 66],
  [24, 26, 56],
  [47, 66],
];

interface CodeTable {
  /** The number of codes of each length. */
  counts: readonly number[];
  values: readonly number[];
}

const DC_CODES: CodeTable = {
  counts: [0, 1, 5, 1, 1, 1, 1, 1, 1, 0, 0, 0, 0, 0, 0, 0],
  values: Array.from({ length: 12 }, (_, i) => i),
};
/**
 * The most frequent symbols, in order. A symbol is 16 times the number of preceding zeros, plus the number of
 * bits of the value.
 */
const FREQUENT = [
  0x01, 0x02, 0x03, 0x00, 0x04, 0x11, 0x05, 0x12, 0x21, 0x31, 0x41, 0x06, 0x13, 0x51, 0x61, 0x07, 0x22, 0x71,
  0x14, 0x32, 0x81, 0x91, 0xa1, 0x08, 0x23, 0x42, 0xb1, 0xc1, 0x15, 0x52, 0xd1, 0xf0,
];
const OTHERS = Array.from({ length: 160 }, (_, i) => 16 * Math.floor(i / 10) + (i % 10) + 1);
const AC_CODES: CodeTable = {
  counts: [0, 2, 1, 3, 3, 2, 4, 3, 5, 5, 4, 4, 0, 0, 1, 125],
  values: [...new Set([...FREQUENT, ...OTHERS])],
};

/** `WAVES[8 * u + x]` is the weight of sample x in frequency u. */
const WAVES = Float64Array.from({ length: 64 }, (_, i) => {
  const u = i >> 3;
  return (u ? 0.5 : Math.SQRT1_2 / 2) * Math.cos(((2 * (i % 8) + 1) * u * Math.PI) / 16);
});

/**
 * Encodes CMYK or grayscale samples as a JPEG file, since browsers only support RGB. `quality` is from 0 to
 * 1.
 */
export async function encodeInkJpeg(
  { width, height }: { width: number; height: number },
  samples: Uint8Array,
  quality: number,
): Promise<Uint8Array<ArrayBuffer>> {
  const count = samples.length === width * height ? 1 : 4;
  const steps = [BRIGHTNESS_STEPS, ZIGZAG.map((_, i) => COLOR_STEPS[i >> 3]?.[i % 8] ?? 99)].map(table =>
    scaledSteps(table, quality),
  );
  const out = new JpegBytes(samples.length >> 3);
  out.header(width, height, steps, count);
  const pause = timeSlices();
  const planes = Array.from({ length: count }, () => new Float64Array(64));
  const before = [0, 0, 0, 0];
  for (let y = 0; y < height; y += 8) {
    for (let x = 0; x < width; x += 8) {
      (count === 1 ? readGrayBlock : readBlock)(planes, samples, { x, y, w: width, h: height });
      for (let plane = 0; plane < count; plane++) {
        const isColor = plane === 1 || plane === 2;
        before[plane] = out.block(frequencies(planes[plane]), steps[isColor ? 1 : 0], before[plane]);
      }
    }
    await pause();
  }
  return out.finish();
}

function scaledSteps(table: readonly number[], quality: number): number[] {
  const percent = clamp(Math.round(100 * quality), 1, 100);
  const scale = percent < 50 ? 5000 / percent : 200 - 2 * percent;
  return table.map(step => clamp(Math.floor((step * scale + 50) / 100), 1, 255));
}

function readGrayBlock([light]: readonly Float64Array[], samples: Uint8Array, block: Rect): void {
  for (let i = 0; i < 64; i++) light[i] = samples[pixelAt(block, i)] - 128;
}

/**
 * Returns the pixel index for position `i` in a block. `x` and `y` are the corner of the block, `w` and `h`
 * the size of the picture. Positions outside the picture repeat its edge.
 */
const pixelAt = ({ x, y, w, h }: Rect, i: number): number =>
  Math.min(h - 1, y + (i >> 3)) * w + Math.min(w - 1, x + (i & 7));

/** Reads a block of CMYK samples as brightness, two color differences, and black. */
function readBlock(
  [light, blue, red, black]: readonly Float64Array[],
  samples: Uint8Array,
  block: Rect,
): void {
  for (let i = 0; i < 64; i++) {
    const at = 4 * pixelAt(block, i);
    const r = 255 - samples[at];
    const g = 255 - samples[at + 1];
    const b = 255 - samples[at + 2];
    light[i] = 0.299 * r + 0.587 * g + 0.114 * b - 128;
    blue[i] = -0.168736 * r - 0.331264 * g + 0.5 * b;
    red[i] = 0.5 * r - 0.418688 * g - 0.081312 * b;
    black[i] = samples[at + 3] - 128;
  }
}

const rows = new Float64Array(64);
const found = new Float64Array(64);

/** Returns the cosine transform of a block. The next call overwrites the result. */
function frequencies(block: Float64Array): Float64Array {
  for (let y = 0; y < 64; y += 8)
    for (let u = 0; u < 64; u += 8) {
      let sum = 0;
      for (let x = 0; x < 8; x++) sum += block[y + x] * WAVES[u + x];
      rows[y + (u >> 3)] = sum;
    }
  for (let u = 0; u < 8; u++)
    for (let v = 0; v < 64; v += 8) {
      let sum = 0;
      for (let y = 0; y < 8; y++) sum += rows[8 * y + u] * WAVES[v + y];
      found[v + u] = sum;
    }
  return found;
}

interface Codes {
  code: Uint16Array;
  length: Uint8Array;
}

function codesOf({ counts, values }: CodeTable): Codes {
  const codes = { code: new Uint16Array(256), length: new Uint8Array(256) };
  let code = 0;
  let next = 0;
  counts.forEach((count, i) => {
    for (let k = 0; k < count; k++) {
      codes.code[values[next]] = code++;
      codes.length[values[next++]] = i + 1;
    }
    code <<= 1;
  });
  return codes;
}

/** Collects the bytes of the file, written bit by bit. */
class JpegBytes {
  private readonly out: GrowingBytes;
  private readonly dc = codesOf(DC_CODES);
  private readonly ac = codesOf(AC_CODES);
  private pending = 0;
  private bits = 0;

  constructor(expected: number) {
    this.out = new GrowingBytes(expected);
  }

  header(width: number, height: number, steps: readonly (readonly number[])[], count: number): void {
    const part = (marker: number, ...bytes: number[]) =>
      this.bytes(0xff, marker, (bytes.length + 2) >> 8, (bytes.length + 2) & 255, ...bytes);
    this.bytes(0xff, 0xd8);
    // This segment tells readers that inks are stored as brightness and color.
    if (count > 1) part(0xee, 0x41, 0x64, 0x6f, 0x62, 0x65, 0, 100, 0, 0, 0, 0, 2);
    for (const [i, table] of steps.entries()) part(0xdb, i, ...ZIGZAG.map(place => table[place]));
    const ids = [1, 2, 3, 4].slice(0, count);
    const planes = ids.flatMap(id => [id, 0x11, id === 2 || id === 3 ? 1 : 0]);
    part(0xc0, 8, height >> 8, height & 255, width >> 8, width & 255, count, ...planes);
    part(0xc4, 0x00, ...DC_CODES.counts, ...DC_CODES.values);
    part(0xc4, 0x10, ...AC_CODES.counts, ...AC_CODES.values);
    part(0xda, count, ...ids.flatMap(id => [id, 0]), 0, 63, 0);
  }

  /** Writes a block and returns its mean, which the next block needs as `before`. */
  block(values: Float64Array, steps: readonly number[], before: number): number {
    const mean = Math.round(values[0] / steps[0]);
    const size = bitLength(mean - before);
    this.write(this.dc.code[size], this.dc.length[size]);
    this.number(mean - before, size);
    let zeros = 0;
    for (let k = 1; k < 64; k++) {
      const place = ZIGZAG[k];
      const value = Math.round(values[place] / steps[place]);
      if (!value) {
        zeros++;
        continue;
      }
      for (; zeros > 15; zeros -= 16) this.write(this.ac.code[0xf0], this.ac.length[0xf0]);
      const own = bitLength(value);
      const symbol = 16 * zeros + own;
      this.write(this.ac.code[symbol], this.ac.length[symbol]);
      this.number(value, own);
      zeros = 0;
    }
    if (zeros) this.write(this.ac.code[0], this.ac.length[0]);
    return mean;
  }

  finish(): Uint8Array<ArrayBuffer> {
    this.write(0x7f, 7);
    this.bytes(0xff, 0xd9);
    return this.out.data.slice(0, this.out.length);
  }

  private number(value: number, size: number): void {
    this.write(value < 0 ? value + (1 << size) - 1 : value, size);
  }

  private write(value: number, length: number): void {
    this.pending = (this.pending << length) | value;
    this.bits += length;
    while (this.bits >= 8) {
      this.bits -= 8;
      const byte = (this.pending >> this.bits) & 255;
      this.bytes(byte);
      // A 0 after 255 means that it doesn't start a marker.
      if (byte === 255) this.bytes(0);
    }
    this.pending &= (1 << this.bits) - 1;
  }

  private bytes(...bytes: number[]): void {
    const { out } = this;
    out.reserve(bytes.length);
    for (const byte of bytes) out.data[out.length++] = byte;
  }
}

function bitLength(value: number): number {
  return 32 - Math.clz32(Math.abs(value));
}
