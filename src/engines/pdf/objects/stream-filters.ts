/*
 * Undoes the filters of a PDF stream in the order in which its dictionary lists them, passing the
 * output of one step to the next. `streamFilters` turns the dictionary into steps, and
 * `decodeStream` looks up each one in `UNPACK` until it meets a picture codec, whose data it hands
 * back still packed. Loading this module also installs the decoder in `PdfStream`, which returns
 * the raw bytes until then.
 */
import { GrowingBytes } from '../../../base/growing-bytes';
import { inflateBytes } from '../../../base/inflate';
import { lzwDecode } from '../../../base/lzw';
import { applyPredictor } from './predictors';
import { PdfDict, PdfName, PdfStream, type PdfValue } from './values';

/** The maximum size of a decoded stream. Otherwise, a few bytes could fill the memory. */
const MOST_BYTES = 2 ** 29;

/** The filters for pictures, which have their own codecs. */
export const IMAGE_CODEC_FILTERS: ReadonlySet<string> = new Set([
  'DCTDecode',
  'DCT',
  'JPXDecode',
  'CCITTFaxDecode',
  'CCF',
  'JBIG2Decode',
]);

/** The full names of short filter names in inline images. */
const FULL_FILTER_NAMES: Readonly<Record<string, string>> = {
  AHx: 'ASCIIHexDecode',
  A85: 'ASCII85Decode',
  LZW: 'LZWDecode',
  Fl: 'FlateDecode',
  RL: 'RunLengthDecode',
  CCF: 'CCITTFaxDecode',
  DCT: 'DCTDecode',
};

/**
 * Names come from the file, so a plain lookup of `toString` would find an inherited function.
 * Unknown names pass through unchanged.
 */
export const fullFilterName = (name: string): string =>
  Object.hasOwn(FULL_FILTER_NAMES, name) ? FULL_FILTER_NAMES[name] : name;

export interface FilterStep {
  name: string;
  parms: PdfDict | null;
}

export interface DecodedStream {
  bytes: Uint8Array;
  /** The full name of the codec that has to decode the rest; null if there is none. */
  image: string | null;
  /** The parameters for that codec. */
  parms: PdfDict | null;
}

type Unpack = (bytes: Uint8Array, parms: PdfDict | null, limit: number) => Uint8Array;

/**
 * The predictor belongs to the parameters of Flate and LZW, so it is undone in the same step,
 * after unpacking.
 */
const UNPACK: Readonly<Record<string, Unpack>> = {
  FlateDecode: (bytes, parms, limit) => applyPredictor(inflateBytes(bytes, limit), parms),
  LZWDecode: (bytes, parms, limit) =>
    applyPredictor(lzwDecode(bytes, parms?.num('EarlyChange', 1), limit), parms),
  ASCIIHexDecode: asciiHexDecode,
  ASCII85Decode: ascii85Decode,
  RunLengthDecode: runLengthDecode,
  // Streams are decrypted when they are read.
  Crypt: bytes => bytes,
};

// `decoded` and `decodedUpTo` call this function, so it must be assigned before a filtered stream
// is first read: they cache what they get.
PdfStream.decode = (stream, limit) => decodeStream(stream, limit).bytes;

export function streamFilters(dict: PdfDict): FilterStep[] {
  // A single filter may stand without a list. A missing value becomes `[null]`, so that the
  // positions of filters and parameters still match.
  const list = (value: PdfValue | undefined) => (Array.isArray(value) ? value : [value ?? null]);
  const resolved = (value: PdfValue | undefined) => (dict.xref ? dict.xref.fetch(value) : value);
  const filter = dict.get('Filter', 'F');
  if (filter === undefined || filter === null) return [];
  const parms = list(dict.get('DecodeParms', 'DP')).map(resolved);
  return list(filter)
    .map(resolved)
    .map((each, i) => ({
      name: each instanceof PdfName ? each.name : String(each),
      parms: parms[i] instanceof PdfDict ? parms[i] : null,
    }));
}

/** Decodes a stream, up to the first codec for pictures. No filter returns more than `limit` bytes. */
export function decodeStream({ dict, raw }: PdfStream, limit = MOST_BYTES): DecodedStream {
  let bytes = raw;
  for (const { name, parms } of streamFilters(dict)) {
    const full = fullFilterName(name);
    // The codec gets its own parameters along with the bytes that the steps before it have
    // unpacked. Filters after it are not applied.
    if (IMAGE_CODEC_FILTERS.has(full)) return { bytes, image: full, parms };
    if (!Object.hasOwn(UNPACK, full)) throw new Error(`Unsupported stream filter ${name}`);
    bytes = UNPACK[full](bytes, parms, limit);
  }
  return { bytes, image: null, parms: null };
}

export function asciiHexDecode(bytes: Uint8Array): Uint8Array<ArrayBuffer> {
  const output = new GrowingBytes(bytes.length / 2 + 1);
  let high = -1;
  const put = (value: number) => {
    output.reserve(1);
    output.data[output.length++] = value;
  };
  for (const byte of bytes) {
    if (byte === 0x3e) break;
    const digit = Number.parseInt(String.fromCharCode(byte), 16);
    // Skips white space and other characters that aren't digits, even between the two halves of a
    // byte.
    if (Number.isNaN(digit)) continue;
    if (high < 0) high = digit;
    else {
      put(high * 16 + digit);
      high = -1;
    }
  }
  // An odd last digit counts as if 0 followed: `7>` gives 0x70.
  if (high >= 0) put(high * 16);
  return output.written();
}

export function ascii85Decode(bytes: Uint8Array): Uint8Array<ArrayBuffer> {
  const output = new GrowingBytes(bytes.length, MOST_BYTES);
  let value = 0;
  let count = 0;
  /** Writes the upper bytes of a 32-bit number. */
  const put = (number: number, length: number) => {
    const room = output.reserve(length);
    for (let i = 0; i < room; i++) output.data[output.length++] = number >>> (24 - 8 * i);
  };
  const isMarked = bytes[0] === 0x3c && bytes[1] === 0x7e;
  for (let at = isMarked ? 2 : 0; at < bytes.length && bytes[at] !== 0x7e; at++) {
    const byte = bytes[at];
    // `z` stands for four zero bytes, but only between groups. It lies above the range of digits,
    // so the next line skips it in either case.
    if (byte === 0x7a && !count) put(0, 4);
    if (byte < 0x21 || byte > 0x75) continue;
    value = value * 85 + byte - 0x21;
    if (++count < 5) continue;
    // Five digits can exceed 32 bits; the shift in `put` then keeps the lower 32.
    put(value, 4);
    value = count = 0;
  }
  // A last group of n digits holds n - 1 bytes. It is filled up with the highest digit, 84,
  // because zeros would round down: `5l` has the digits 20 and 75 and gives 65, but with zeros it
  // would give 64.
  if (count > 1) {
    for (let i = count; i < 5; i++) value = value * 85 + 84;
    put(value, count - 1);
  }
  return output.written();
}

export function runLengthDecode(bytes: Uint8Array): Uint8Array<ArrayBuffer> {
  const output = new GrowingBytes(2 * bytes.length, MOST_BYTES);
  for (let at = 0; at < bytes.length && !output.isFull; ) {
    const length = bytes[at++];
    if (length === 128) break;
    if (length > 128) {
      // 254 repeats the next byte 3 times. `room` is smaller than that when the output reaches its
      // limit.
      const room = output.reserve(257 - length);
      output.data.fill(bytes[at++] ?? 0, output.length, output.length + room);
      output.length += room;
      continue;
    }
    // 4 copies the next 5 bytes, or as many as are left in truncated data.
    const end = Math.min(at + length + 1, bytes.length);
    const room = output.reserve(end - at);
    output.data.set(bytes.subarray(at, at + room), output.length);
    output.length += room;
    at = end;
  }
  return output.written();
}
