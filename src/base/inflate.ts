import { GrowingBytes } from './growing-bytes';

/**
 * Decompresses deflate data (RFC 1951), with or without a zlib header. Unlike the browser's stream, it
 * returns what a damaged or incomplete file still contains, and stops at `limit` bytes. Throws if nothing can
 * be read. Calls `ended` with the number of bytes read, for data that is followed by more.
 */
export function inflateBytes(
  bytes: Uint8Array,
  limit?: number,
  ended?: (consumed: number) => void,
): Uint8Array<ArrayBuffer> {
  const output = new GrowingBytes(4 * bytes.length, limit);
  const inflater = new Inflater(bytes, output);
  try {
    inflater.run();
  } catch (error) {
    if (!output.length && !(error instanceof InputEnd)) throw error;
  }
  ended?.(inflater.consumed);
  return output.written();
}

class InputEnd extends Error {}

/** Codes up to this length are found with a single lookup. */
const QUICK = 10;

const LENGTH_ORDER = [16, 17, 18, 0, 8, 7, 9, 6, 10, 5, 11, 4, 12, 3, 13, 2, 14, 1, 15];
const LENGTH_BITS = [0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2, 3, 3, 3, 3, 4, 4, 4, 4, 5, 5, 5, 5, 0];
const LENGTHS = LENGTH_BITS.map((_, i) => (i === 28 ? 258 : 3 + sum(LENGTH_BITS, i)));
const DISTANCE_BITS = Array.from({ length: 30 }, (_, i) => Math.max(0, (i >> 1) - 1));
const DISTANCES = DISTANCE_BITS.map((_, i) => 1 + sum(DISTANCE_BITS, i));

/** Returns how many values the first `count` codes represent, given their numbers of extra bits. */
function sum(bits: readonly number[], count: number): number {
  return bits.slice(0, count).reduce((total, each) => total + 2 ** each, 0);
}

class Inflater {
  private readonly input: Uint8Array;
  private readonly output: GrowingBytes;
  private at: number;
  private bits = 0;
  private bitCount = 0;
  private readonly checksum: number;

  constructor(input: Uint8Array, output: GrowingBytes) {
    this.input = input;
    this.output = output;
    const isZlib = (input[0] & 15) === 8 && (input[0] * 256 + input[1]) % 31 === 0;
    this.at = isZlib ? (input[1] & 0x20 ? 6 : 2) : 0;
    this.checksum = isZlib ? 4 : 0;
  }

  /** Number of input bytes read, including the checksum. */
  get consumed(): number {
    return Math.min(this.input.length, this.at - (this.bitCount >> 3) + this.checksum);
  }

  run(): void {
    let isLast = false;
    while (!isLast && !this.output.isFull) {
      isLast = this.take(1) === 1;
      const type = this.take(2);
      if (type === 0) this.copyStored();
      else if (type === 1) this.unpack(fixedCodes());
      else if (type === 2) this.unpackDynamic();
      else throw new Error('Bad block type');
    }
  }

  private copyStored(): void {
    this.at -= this.bitCount >> 3;
    this.bits = this.bitCount = 0;
    const { input, output } = this;
    const start = this.at + 4;
    if (start > input.length) throw new InputEnd();
    const end = start + input[this.at] + 256 * input[this.at + 1];
    const count = output.reserve(Math.min(end, input.length) - start);
    output.data.set(input.subarray(start, start + count), output.length);
    output.length += count;
    this.at = end;
    if (end > input.length) throw new InputEnd();
  }

  private unpackDynamic(): void {
    const letterCount = this.take(5) + 257;
    const distanceCount = this.take(5) + 1;
    const orders = new Uint8Array(19);
    for (let i = 0, count = this.take(4) + 4; i < count; i++) orders[LENGTH_ORDER[i]] = this.take(3);
    const code = new HuffmanCode(orders);
    const lengths = new Uint8Array(letterCount + distanceCount);
    for (let i = 0; i < lengths.length; ) {
      const symbol = this.read(code);
      if (symbol < 16) {
        lengths[i++] = symbol;
        continue;
      }
      if (symbol === 16 && !i) throw new Error('Bad code lengths');
      const value = symbol === 16 ? lengths[i - 1] : 0;
      const count = symbol === 16 ? 3 + this.take(2) : symbol === 17 ? 3 + this.take(3) : 11 + this.take(7);
      lengths.fill(value, i, i + count);
      i += count;
    }
    this.unpack({
      letters: new HuffmanCode(lengths.subarray(0, letterCount)),
      distances: new HuffmanCode(lengths.subarray(letterCount)),
    });
  }

  private unpack({ letters, distances }: BlockCodes): void {
    const { output } = this;
    for (;;) {
      const symbol = this.read(letters);
      if (symbol === 256 || output.isFull) return;
      if (symbol < 256) {
        if (output.length === output.data.length) output.reserve(1);
        output.data[output.length++] = symbol;
        continue;
      }
      if (symbol > 285) throw new Error('Bad length code');
      const count = LENGTHS[symbol - 257] + this.take(LENGTH_BITS[symbol - 257]);
      const far = this.read(distances);
      if (far > 29) throw new Error('Bad distance code');
      const distance = DISTANCES[far] + this.take(DISTANCE_BITS[far]);
      if (distance > output.length) throw new Error('Bad distance');
      output.repeat(output.length - distance, count);
    }
  }

  /** Reads the next bits as a number, lowest bit first. */
  private take(count: number): number {
    this.fill();
    if (count > this.bitCount) throw new InputEnd();
    const value = this.bits & ((1 << count) - 1);
    this.drop(count);
    return value;
  }

  private read(code: HuffmanCode): number {
    this.fill();
    const quick = code.quick[this.bits & ((1 << QUICK) - 1)];
    const found = quick || code.find(this.bits);
    const length = found & 15;
    if (length > this.bitCount || (!found && this.bitCount < 15)) throw new InputEnd();
    if (!found) throw new Error('Bad Huffman code');
    this.drop(length);
    return found >> 4;
  }

  private fill(): void {
    const { input } = this;
    while (this.bitCount < 24 && this.at < input.length) {
      this.bits |= input[this.at++] << this.bitCount;
      this.bitCount += 8;
    }
  }

  private drop(count: number): void {
    this.bits >>>= count;
    this.bitCount -= count;
  }
}

/**
 * A canonical Huffman code. Lookups return the symbol, shifted left by four bits, plus the length of its
 * code.
 */
class HuffmanCode {
  readonly quick = new Uint16Array(1 << QUICK);
  private readonly counts = new Uint16Array(16);
  /** Ordered by length, then by value. */
  private readonly symbols: Uint16Array;

  constructor(lengths: Uint8Array) {
    for (const length of lengths) this.counts[length]++;
    this.counts[0] = 0;
    const next = new Uint16Array(16);
    for (let length = 1; length < 15; length++) next[length + 1] = next[length] + this.counts[length];
    this.symbols = new Uint16Array(lengths.length);
    for (let symbol = 0; symbol < lengths.length; symbol++)
      if (lengths[symbol]) this.symbols[next[lengths[symbol]]++] = symbol;
    for (let bits = 0; bits < this.quick.length; bits++) this.quick[bits] = this.find(bits, QUICK);
  }

  /** Returns the symbol at the start of the given bits, lowest bit first; 0 if there is none. */
  find(bits: number, longest = 15): number {
    let code = 0;
    let first = 0;
    let index = 0;
    for (let length = 1; length <= longest; length++) {
      code |= (bits >> (length - 1)) & 1;
      const count = this.counts[length];
      if (code - first < count) return (this.symbols[index + code - first] << 4) | length;
      index += count;
      first = (first + count) << 1;
      code <<= 1;
    }
    return 0;
  }
}

interface BlockCodes {
  /** Codes for bytes, for the end of the block and for the lengths of repeats. */
  letters: HuffmanCode;
  distances: HuffmanCode;
}

let fixed: BlockCodes | undefined;

function fixedCodes(): BlockCodes {
  fixed ??= {
    letters: new HuffmanCode(
      Uint8Array.from({ length: 288 }, (_, i) => (i < 144 ? 8 : i < 256 ? 9 : i < 280 ? 7 : 8)),
    ),
    distances: new HuffmanCode(new Uint8Array(30).fill(5)),
  };
  return fixed;
}
