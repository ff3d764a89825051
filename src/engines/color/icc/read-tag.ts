/*
 * Decodes the data of one ICC tag into a typed object. `readTag` picks a reader by the
 * four-character type at byte 0, and offsets in the data count from that same byte. Both kinds of
 * lookup table share the channel check and the table reader, but differ in how they find their
 * parts: `readLut` walks through them in sequence, while `readStagedLut` follows offsets. Sizes
 * that come from the data are checked with `need` before curves and tables are read. Text is
 * treated leniently instead: it is cut off at the end of the data.
 */
import { type CurveSpec, type IccCurve, makeCurve } from './icc-curve';
import type { Clut, IccTag, LutTag, StagedLutTag } from './icc-profile';
import type { Triple } from './matrix3';

/** Reads a tag from its data. Throws if it is invalid. */
export function readTag(data: DataView): IccTag {
  const type = readSignature(data, 0);
  switch (type) {
    case 'XYZ ': {
      const values: Triple[] = [];
      // Takes whole triples only, so a remainder of less than 12 bytes is ignored: 20 to 31 bytes
      // give one triple.
      for (let at = 8; at + 12 <= data.byteLength; at += 12) values.push(readTriple(data, at));
      return { kind: 'XYZ', values };
    }
    case 'curv':
    case 'para':
      return { kind: 'curve', curve: readCurve(data, 0).curve };
    case 'desc':
    case 'mluc':
    case 'text':
      return { kind: 'text', text: readText(data, type).trim() };
    case 'sf32':
      return { kind: 'sf32', values: readFixed(data, 8, Math.floor((data.byteLength - 8) / 4)) };
    case 'mft1':
    case 'mft2':
      return readLut(data, type === 'mft1' ? 8 : 16);
    case 'mAB ':
    case 'mBA ':
      return readStagedLut(data, type === 'mAB ' ? 'mAB' : 'mBA');
    default:
      // An unknown type isn't an error. Only its name is kept, not its data.
      return { kind: 'raw', type };
  }
}

export function readSignature(data: DataView, at: number): string {
  return String.fromCharCode(
    data.getUint8(at),
    data.getUint8(at + 1),
    data.getUint8(at + 2),
    data.getUint8(at + 3),
  );
}

/** Reads fixed-point numbers with 16 fractional bits. */
function readFixed(data: DataView, at: number, count: number): number[] {
  // The numbers are signed and big-endian: 0x00018000 gives 1.5 and 0xFFFF0000 gives -1.
  return Array.from({ length: count }, (_, i) => data.getInt32(at + 4 * i) / 65536);
}

function readTriple(data: DataView, at: number): Triple {
  return readFixed(data, at, 3) as unknown as Triple;
}

/**
 * The number of parameters for each parametric function, indexed by its type.
 */
const PARAMETERS = [1, 3, 4, 5, 7];

/** Reads a curve and returns it with its size in bytes. */
function readCurve(data: DataView, at: number): { curve: IccCurve; size: number } {
  // Covers the fixed part that both kinds of curve have, so that the type and the count can be
  // read before the full size is known.
  need(data, at + 12, 'Curve out of range');
  const type = readSignature(data, at);
  if (type === 'curv') {
    const count = data.getUint32(at + 8);
    // The size is not rounded up here. A table of 3 entries has 18 bytes, and `readCurveSet` adds
    // the padding.
    const size = 12 + 2 * count;
    need(data, at + size, 'Curve out of range');
    return { curve: makeCurve(sampledCurve(data, at + 12, count)), size };
  }
  if (type !== 'para') throw new Error(`Not a curve: ${type}`);
  const func = data.getUint16(at + 8);
  const count = PARAMETERS[func];
  // Function types above 4 are beyond the list and give undefined, which ends here as well.
  if (!count) throw new Error('Unknown parametric curve');
  const size = 12 + 4 * count;
  need(data, at + size, 'Curve out of range');
  return { curve: makeCurve({ kind: 'para', type: func, params: readFixed(data, at + 12, count) }), size };
}

/**
 * The count also decides the meaning: no entries stand for the identity, and a single one is a
 * gamma with 8 fractional bits, so 0x0180 gives 1.5.
 */
function sampledCurve(data: DataView, at: number, count: number): CurveSpec {
  if (count === 0) return { kind: 'identity' };
  if (count === 1) return { kind: 'gamma', gamma: data.getUint16(at) / 256 };
  return { kind: 'table', table: readValues(data, at, count, 2) };
}

/** Reads consecutive curves. Each is aligned to four bytes relative to the first. */
function readCurveSet(data: DataView, at: number, count: number): IccCurve[] {
  return Array.from({ length: count }, () => {
    const { curve, size } = readCurve(data, at);
    // Moves the shared position for the next call, so the curves must be read in order. A curve of
    // 18 bytes is followed by the next one after 20.
    at += Math.ceil(size / 4) * 4;
    return curve;
  });
}

/** Reads unsigned integers of one or two bytes as values from 0 to 1. */
function readValues(data: DataView, at: number, count: number, bytes: 1 | 2): Float32Array {
  const values = new Float32Array(count);
  if (bytes === 1) for (let i = 0; i < count; i++) values[i] = data.getUint8(at + i) / 255;
  else for (let i = 0; i < count; i++) values[i] = data.getUint16(at + 2 * i) / 65535;
  return values;
}

function readClut(
  data: DataView,
  at: number,
  { grid, outputs, bytes }: { grid: readonly number[]; outputs: number; bytes: 1 | 2 },
): Clut {
  // Each axis needs a point at both of its ends.
  if (grid.some(points => points < 2)) throw new Error('Bad lookup table grid');
  // Starting the product at `outputs` counts values instead of grid points: a 9 × 9 × 9 grid with
  // 4 outputs has 2916. The range is checked before the array is allocated, since a few bytes of
  // grid sizes can ask for an enormous one.
  const count = grid.reduce((product, points) => product * points, outputs);
  need(data, at + count * bytes, 'Lookup table out of range');
  return { grid, inputs: grid.length, outputs, data: readValues(data, at, count, bytes) };
}

function readLut(data: DataView, bits: 8 | 16): LutTag {
  const wide = bits === 16;
  need(data, wide ? 52 : 48, 'Lookup table out of range');
  const { inputs, outputs } = readChannels(data);
  const matrix = readFixed(data, 12, 9);
  const bytes = wide ? 2 : 1;
  // The position is shared with `curves`, which advances it. Input curves, color table and output
  // curves have no offsets of their own, so they must be read in exactly this order.
  let at = wide ? 52 : 48;
  const curves = (channels: number, entries: number): IccCurve[] =>
    Array.from({ length: channels }, () => {
      need(data, at + entries * bytes, 'Lookup table out of range');
      const table = readValues(data, at, entries, bytes);
      at += entries * bytes;
      return makeCurve({ kind: 'table', table });
    });
  // With 8 bits there are no count fields. Curves then have 256 entries, and `place` is not read.
  const entries = (place: number) => {
    const count = wide ? data.getUint16(place) : 256;
    if (count < 2) throw new Error('Bad lookup table');
    return count;
  };
  const inCurves = curves(inputs, entries(48));
  // The format has a single grid size here, which applies to every input.
  const clut = readClut(data, at, { grid: Array(inputs).fill(data.getUint8(10)), outputs, bytes });
  at += clut.data.length * bytes;
  const outCurves = curves(outputs, entries(50));
  // Indexes 0, 4 and 8 are the diagonal. An identity matrix is left out of the result, and
  // `writeLut` fills it in again.
  const isIdentity = matrix.every((value, i) => Math.abs(value - (i % 4 ? 0 : 1)) < 1e-6);
  return {
    kind: 'lut',
    bits,
    inputs,
    outputs,
    ...(isIdentity ? {} : { matrix }),
    inCurves,
    clut,
    outCurves,
  };
}

function readStagedLut(data: DataView, kind: 'mAB' | 'mBA'): StagedLutTag {
  need(data, 32, 'Lookup table out of range');
  const { inputs, outputs } = readChannels(data);
  // An offset of zero means that the stage is absent.
  const [b, matrix, m, clut, a] = [12, 16, 20, 24, 28].map(at => data.getUint32(at));
  // The A curves are on the side of the color table that the matrix is not on. They belong to the
  // inputs of `mAB` and to the outputs of `mBA`, and the B curves to the opposite side.
  const [sideA, sideB] = kind === 'mAB' ? [inputs, outputs] : [outputs, inputs];
  if (!b) throw new Error('Lookup table without B curves');
  // The matrix and the M curves work on three channels, which must match the B side.
  if ((matrix || m) && sideB !== 3) throw new Error('Bad lookup table');
  const tag: StagedLutTag = { kind, inputs, outputs, B: readCurveSet(data, b, sideB) };
  if (matrix) {
    need(data, matrix + 48, 'Lookup table out of range');
    // The nine factors take 36 bytes, followed by three offsets.
    tag.matrix = { m: readFixed(data, matrix, 9), offset: readTriple(data, matrix + 36) };
  }
  if (m) tag.M = readCurveSet(data, m, 3);
  if (clut) {
    need(data, clut + 20, 'Lookup table out of range');
    // The field has 16 bytes, of which only the first `inputs` count. `readChannels` allows at
    // most 15.
    const grid = Array.from({ length: inputs }, (_, i) => data.getUint8(clut + i));
    const bytes = data.getUint8(clut + 16) === 1 ? 1 : 2;
    tag.clut = readClut(data, clut + 20, { grid, outputs, bytes });
  }
  if (a) tag.A = readCurveSet(data, a, sideA);
  return tag;
}

function readChannels(data: DataView): { inputs: number; outputs: number } {
  const inputs = data.getUint8(8);
  const outputs = data.getUint8(9);
  if (!inputs || !outputs || inputs > 15 || outputs > 15) throw new Error('Bad lookup table');
  return { inputs, outputs };
}

function readText(data: DataView, type: 'desc' | 'mluc' | 'text'): string {
  if (type === 'text') return readBytesText(data, 8, data.byteLength);
  if (data.byteLength < 12) return '';
  // This is the length of the text in bytes for `desc`, but the number of records for `mluc`.
  const count = data.getUint32(8);
  return type === 'desc' ? readBytesText(data, 12, 12 + count) : readLocalizedText(data, count);
}

function readBytesText(data: DataView, from: number, to: number): string {
  let text = '';
  // Stops at the first zero byte, and at the end of the data if the stated length goes beyond it.
  for (let at = from; at < Math.min(to, data.byteLength) && data.getUint8(at); at++)
    text += String.fromCharCode(data.getUint8(at));
  return text;
}

/** Returns the English text, or the first one if there is none. */
function readLocalizedText(data: DataView, count: number): string {
  if (data.byteLength < 16) return '';
  // A record size of zero would keep the loop below on the same record, so it is replaced by the
  // usual 12.
  const recordSize = data.getUint32(12) || 12;
  let chosen: number | undefined;
  for (
    let i = 0, at = 16;
    i < count && at + Math.max(12, recordSize) <= data.byteLength;
    i++, at += recordSize
  ) {
    const isEnglish = data.getUint8(at) === 0x65 && data.getUint8(at + 1) === 0x6e;
    // The first record is kept as a fallback until an English one (`en`) replaces it and ends the
    // search.
    if (isEnglish || chosen === undefined) chosen = at;
    if (isEnglish) break;
  }
  if (chosen === undefined) return '';
  const start = data.getUint32(chosen + 8);
  const end = Math.min(start + data.getUint32(chosen + 4), data.byteLength);
  let text = '';
  // Reads UTF-16 units up to a zero. An odd byte at the end is ignored.
  for (let at = start; at + 2 <= end && data.getUint16(at); at += 2)
    text += String.fromCharCode(data.getUint16(at));
  return text;
}

/**
 * `end` is exclusive, so data that ends exactly there is accepted.
 */
function need(data: DataView, end: number, message: string): void {
  if (end > data.byteLength) throw new Error(message);
}
