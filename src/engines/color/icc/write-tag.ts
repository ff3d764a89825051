/*
 * Encodes a tag as the bytes that `readTag` understands. `writeIccTag` chooses the encoding by the
 * kind of the tag, and for text also by version and signature, and the helpers append to the
 * writer they are given. The order of the calls is therefore the layout of the data. Staged lookup
 * tables are the exception: their stages are first built in separate writers, because the offsets
 * in front of them depend on the stage lengths.
 */
import { unit } from './color-math';
import type { CurveSpec, IccCurve } from './icc-curve';
import type { Clut, IccTag, LutTag, StagedLutTag } from './icc-profile';
import { IccWriter } from './icc-writer';

/**
 * Stands in for a missing matrix in `writeLut`, since those nine numbers have a fixed place in the
 * data.
 */
const IDENTITY = [1, 0, 0, 0, 1, 0, 0, 0, 1];

/** Returns the bytes of a tag, in the format of the given major version. */
export function writeIccTag(tag: IccTag, version: number, signature: string): Uint8Array<ArrayBuffer> {
  const writer = new IccWriter();
  switch (tag.kind) {
    case 'text':
      // From version 4 on, the signature no longer matters for text. Before that, it decides
      // between the two older types.
      if (version >= 4) writeLocalizedText(writer, tag.text);
      else if (signature === 'desc') writeDescription(writer, tag.text);
      else writer.sig('text').zeros(4).add(printable(tag.text)).u8(0);
      break;
    case 'XYZ':
      writer.sig('XYZ').zeros(4);
      for (const value of tag.values.flat()) writer.s15(value);
      break;
    case 'curve':
      writeCurve(writer, tag.curve);
      break;
    case 'sf32':
      writer.sig('sf32').zeros(4);
      for (const value of tag.values) writer.s15(value);
      break;
    case 'lut':
      writeLut(writer, tag);
      break;
    case 'mAB':
    case 'mBA':
      writeStagedLut(writer, tag);
      break;
    default:
      // Tags that `readTag` returns as `raw` end up here. They hold no data that could be written.
      throw new Error(`Cannot write tag kind ${tag.kind}`);
  }
  return writer.out();
}

/** Replaces characters outside ASCII, which older text types don't support. */
function printable(text: string): number[] {
  // Replaces each UTF-16 unit by exactly one byte, so the length stays `text.length`, which
  // `writeDescription` relies on. An emoji made of two units becomes `??`.
  return Array.from({ length: text.length }, (_, i) => {
    const code = text.charCodeAt(i);
    return code >= 0x20 && code <= 0x7e ? code : 0x3f;
  });
}

function writeDescription(writer: IccWriter, text: string): void {
  writer.sig('desc').zeros(4);
  // The length includes the closing zero: 5 for a text of 4 characters.
  writer
    .u32(text.length + 1)
    .add(printable(text))
    .u8(0);
  // Leaves the Unicode and Macintosh versions of the text empty.
  writer.zeros(8).zeros(3 + 67);
}

function writeLocalizedText(writer: IccWriter, text: string): void {
  // There is one record. Its text length is in bytes, two per unit, and its text starts at byte
  // 28, after 16 bytes of header and 12 bytes of record.
  writer
    .sig('mluc')
    .zeros(4)
    .u32(1)
    .u32(12)
    .sig('enUS')
    .u32(2 * text.length)
    .u32(28);
  for (let i = 0; i < text.length; i++) writer.u16(text.charCodeAt(i));
}

function writeCurve(writer: IccWriter, curve: CurveSpec): void {
  if (curve.kind === 'para') {
    writer.sig('para').zeros(4).u16(curve.type).zeros(2);
    for (const value of curve.params) writer.s15(value);
    return;
  }
  writer.sig('curv').zeros(4);
  if (curve.kind === 'identity') writer.u32(0);
  else if (curve.kind === 'gamma') writer.u32(1).u16(curve.gamma * 256);
  else {
    writer.u32(curve.table.length);
    for (let i = 0; i < curve.table.length; i++) writer.u16(curve.table[i] * 65535);
  }
}

/** Writes values from 0 to 1 with 8 or 16 bits each. */
function writeValues(writer: IccWriter, values: ArrayLike<number>, bits: number): void {
  for (let i = 0; i < values.length; i++) {
    if (bits === 8) writer.u8(Math.round(unit(values[i]) * 255));
    else writer.u16(unit(values[i]) * 65535);
  }
}

function writeLut(writer: IccWriter, lut: LutTag): void {
  const { bits, inputs, outputs, matrix = IDENTITY, inCurves, clut, outCurves } = lut;
  writer.sig(bits === 8 ? 'mft1' : 'mft2').zeros(4);
  // Only the grid size of the first input is stored, so all inputs must have the same one.
  writer.u8(inputs).u8(outputs).u8(clut.grid[0]).u8(0);
  for (const value of matrix) writer.s15(value);
  // The format has one entry count for all input curves and one for all output curves. The first
  // curve sets it, and the others are resampled to match. Curves without a table get 256 entries,
  // as does everything with 8 bits.
  const entriesOf = ([first]: readonly IccCurve[]) =>
    bits !== 8 && first?.kind === 'table' ? Math.max(2, first.table.length) : 256;
  const [entriesIn, entriesOut] = [entriesOf(inCurves), entriesOf(outCurves)];
  if (bits !== 8) writer.u16(entriesIn).u16(entriesOut);
  for (const curve of inCurves) writeValues(writer, resample(curve, entriesIn), bits);
  writeValues(writer, clut.data, bits);
  for (const curve of outCurves) writeValues(writer, resample(curve, entriesOut), bits);
}

function resample(curve: IccCurve, entries: number): ArrayLike<number> {
  // A table that already fits keeps its exact values. Otherwise the samples include both ends:
  // with 256 entries, the last one is at 255 / 255 = 1.
  if (curve.kind === 'table' && curve.table.length === entries) return curve.table;
  return Array.from({ length: entries }, (_, i) => curve.eval(i / (entries - 1)));
}

function writeStagedLut(
  writer: IccWriter,
  { kind, inputs, outputs, A, clut, M, matrix, B }: StagedLutTag,
): void {
  // Must stay in the order of the offset fields that `readStagedLut` reads from byte 12 on.
  const stages = [
    curveSet(B),
    matrix && new IccWriter().add(fixed([...matrix.m, ...matrix.offset])),
    M && curveSet(M),
    clut && clutBytes(clut),
    A && curveSet(A),
  ];
  writer.sig(kind).zeros(4).u8(inputs).u8(outputs).zeros(2);
  const body = new IccWriter();
  // The header has 12 bytes, followed by five offsets of 4 bytes each.
  const start = 32;
  for (const stage of stages) {
    // Padding must come before the offset is taken, or the offset would point at the padding.
    // Three gamma curves take 16 bytes each with padding, so B starts at 32, the matrix at 80 and
    // M at 128.
    if (stage) body.pad4();
    writer.u32(stage ? start + body.length : 0);
    if (stage) body.add(stage.out());
  }
  writer.add(body.out());
}

function fixed(values: readonly number[]): Uint8Array {
  const writer = new IccWriter();
  for (const value of values) writer.s15(value);
  return writer.out();
}

function curveSet(curves: readonly IccCurve[]): IccWriter {
  const writer = new IccWriter();
  for (const curve of curves) {
    writeCurve(writer, curve);
    // `readCurveSet` skips the same padding to find the next curve.
    writer.pad4();
  }
  return writer;
}

/** Writes a color table with two bytes per value. */
function clutBytes({ grid, data }: Clut): IccWriter {
  const writer = new IccWriter();
  // The grid sizes always fill 16 bytes, with zeros for unused axes. The 2 is the number of bytes
  // per value.
  writer
    .add(grid)
    .zeros(16 - grid.length)
    .u8(2)
    .zeros(3);
  writeValues(writer, data, 16);
  return writer;
}
