import { ByteReader } from './byte-reader';

/** How a file stores the values of a channel. */
export interface SampleFormat {
  /** From 1 to 16, or 32. */
  bits: number;
  /** Whether 32-bit values are floating-point numbers from 0 to 1. */
  isFloat?: boolean;
  littleEndian?: boolean;
}

/** The values of channels as in the file, in the smallest type that can hold them. */
export type Samples = Uint8Array | Uint16Array | Float32Array;

/** Creates an array for values, all of which are 0. */
export function newSamples(count: number, { bits }: SampleFormat): Samples {
  return bits <= 8 ? new Uint8Array(count) : bits <= 16 ? new Uint16Array(count) : new Float32Array(count);
}

/** Returns the value of full light or ink. */
export const fullSample = ({ bits }: SampleFormat): number => (bits > 16 ? 1 : 2 ** bits - 1);

/**
 * Writes `count` values of a row to `target`, from `start` on and `step` apart. Values that the row lacks
 * stay unchanged.
 */
export function unpackSamples(
  row: Uint8Array,
  format: SampleFormat,
  count: number,
  target: Samples,
  start = 0,
  step = 1,
): void {
  const { bits, isFloat, littleEndian = false } = format;
  const end = Math.min(count, Math.floor((8 * row.length) / bits));
  if (bits === 8) {
    if (step === 1) target.set(row.subarray(0, end), start);
    else for (let i = 0; i < end; i++) target[start + i * step] = row[i];
    return;
  }
  if (bits >= 16) {
    const reader = new ByteReader(row, littleEndian);
    for (let i = 0; i < end; i++)
      target[start + i * step] =
        bits === 16 ? reader.u16(2 * i) : isFloat ? reader.f32(4 * i) : reader.u32(4 * i) / 0xffffffff;
    return;
  }
  const mask = 2 ** bits - 1;
  for (let i = 0; i < end; i++) {
    const bit = i * bits;
    const at = bit >> 3;
    const word = (row[at] << 16) | (row[at + 1] << 8) | row[at + 2];
    target[start + i * step] = (word >> (24 - (bit & 7) - bits)) & mask;
  }
}
