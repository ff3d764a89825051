/*
 * Supplies the interpreter with binary data, either decoded by a filter or read as the samples of
 * pictures. Decoders get the bytes left in a scanner and report how many they consumed, so that
 * the program can go on reading right behind the data. Sources that are procedures are run through
 * the interpreter, with a limit on the number of calls. Memory for results is reported with
 * `ps.allocate`.
 */
import { joinBytes } from '../../base/bytes';
import { inflateBytes } from '../../base/inflate';
import { lzwDecode } from '../../base/lzw';
import { decodeCCITT } from '../../engines/codecs/fax';
import { applyPredictor } from '../../engines/pdf/objects/predictors';
import { ascii85Decode, asciiHexDecode, runLengthDecode } from '../../engines/pdf/objects/stream-filters';
import { PdfDict } from '../../engines/pdf/objects/values';
import type { PostScriptInterpreter } from './interpreter';
import { PsArray, type PsDict, PsFile, PsLimitError, type PsObject, PsString } from './objects';
import type { PsScanner } from './scanner';

/**
 * Data collected up to this number of calls is kept; the source then simply ends.
 */
const MOST_REQUESTS = 100_000;
/** How often a procedure may be called for parts of a picture. */
const MOST_PARTS = 1_000_000;

/** Decodes the data of a source, and moves the source to the end of the data. */
export function decodeFilter(
  ps: PostScriptInterpreter,
  filter: string,
  source: PsScanner,
  params: PsDict | null,
): Uint8Array {
  const { bytes, pos, end } = source;
  const rest = bytes.subarray(pos, end);
  // Counts are relative to the position before decoding, which is why `pos` is captured above and
  // not read again.
  const ended = (consumed: number) => void (source.pos = pos + consumed);
  const settings = predictorSettings(params);
  const unpacked = (): Uint8Array => {
    switch (filter) {
      case 'ASCIIHexDecode':
        return asciiHexDecode(source.upTo('>'));
      case 'ASCII85Decode':
        return ascii85Decode(source.upTo('~>'));
      case 'RunLengthDecode':
        // The end has to be set first, since the next line derives the length of the data from the
        // moved position.
        ended(runLengthEnd(rest));
        return runLengthDecode(rest.subarray(0, source.pos - pos));
      case 'FlateDecode':
        return applyPredictor(inflateBytes(rest, ps.room, ended), settings);
      case 'LZWDecode':
        return applyPredictor(lzwDecode(rest, settings.num('EarlyChange', 1), ps.room, ended), settings);
      case 'DCTDecode':
        ended(jpegEnd(rest));
        return rest.subarray(0, source.pos - pos);
      case 'CCITTFaxDecode':
        return unpackFax(rest, params, ended);
    }
    // Data of any other filter name is passed on unchanged, and the source is used up.
    ended(rest.length);
    return rest;
  };
  // Run-length data can expand up to 64 times.
  if (filter === 'RunLengthDecode' && rest.length * 64 > 2 ** 31) throw new PsLimitError('too much data');
  const data = unpacked();
  ps.allocate(data.length);
  return data;
}

/**
 * Copies just the numeric entries, since predictors take a PDF dictionary. Without parameters it
 * stays empty, and defaults apply.
 */
function predictorSettings(params: PsDict | null): PdfDict {
  const settings = new PdfDict();
  for (const [key, value] of params?.map ?? [])
    if (typeof key === 'string' && typeof value === 'number') settings.set(key, value);
  return settings;
}

function unpackFax(rest: Uint8Array, params: PsDict | null, ended: (consumed: number) => void): Uint8Array {
  const number = (key: string, missing: number) => {
    const value = params?.get(key);
    return typeof value === 'number' ? value : missing;
  };
  const { data, consumed } = decodeCCITT(rest, {
    K: number('K', 0),
    columns: number('Columns', 1728),
    rows: number('Rows', 0),
    blackIs1: params?.get('BlackIs1') === true,
    byteAlign: params?.get('EncodedByteAlign') === true,
    endOfBlock: params?.get('EndOfBlock') !== false,
  });
  ended(consumed);
  return data;
}

/**
 * Walks from one length byte to the next without unpacking. For 2, a, b, c, 255, x, 128 the
 * position goes from 0 to 4, 6 and 7, so the end marker counts as consumed. The final minimum
 * covers data that is cut off within a run.
 */
function runLengthEnd(bytes: Uint8Array): number {
  let at = 0;
  while (at < bytes.length) {
    const length = bytes[at++];
    if (length === 128) break;
    at += length < 128 ? length + 1 : 1;
  }
  return Math.min(at, bytes.length);
}

/** Returns where a JPEG picture ends. Skips pictures in its header. */
function jpegEnd(bytes: Uint8Array): number {
  // Starts behind the two bytes of the start marker and hops over whole segments up to the start
  // of scan (0xda). An embedded thumbnail has its own end marker, which a plain search would find
  // too early. The stored length includes its own two bytes, so a segment of length 16 moves the
  // position by 18. A repeated 0xff is padding and moves it by one.
  let at = 2;
  while (at + 4 <= bytes.length && bytes[at] === 0xff && bytes[at + 1] !== 0xda)
    at += bytes[at + 1] === 0xff ? 1 : 2 + bytes[at + 2] * 256 + bytes[at + 3];
  // Within compressed data, 0xff is followed by 0 or a restart marker, so 0xff 0xd9 is the real
  // end here.
  for (at = bytes.indexOf(0xff, at); at >= 0; at = bytes.indexOf(0xff, at + 1))
    if (bytes[at + 1] === 0xd9) return at + 2;
  return bytes.length;
}

/** Opens a data source of a program, which may be a file, string or procedure. */
export function dataSource(ps: PostScriptInterpreter, object: PsObject): PsScanner {
  // The scanner is the file's own, so whatever is read from it also moves the file for the
  // program.
  if (object instanceof PsFile) return object.source;
  if (object instanceof PsString) return ps.scan(object.data());
  const parts: Uint8Array[] = [];
  if (object instanceof PsArray)
    for (let i = 0; i < MOST_REQUESTS; i++) {
      const part = ps.compute(object).at(-1);
      if (!(part instanceof PsString && part.len)) break;
      ps.allocate(part.len);
      // The procedure may fill the same string again on its next call, so the bytes must be copied
      // now.
      parts.push(part.data().slice());
    }
  return ps.scan(joinBytes(parts));
}

/** Reads bytes from the data source of a picture. Missing bytes are 0. */
export function readData(ps: PostScriptInterpreter, source: PsObject, count: number): Uint8Array {
  return readInTurns(ps, [source], count)[0];
}

/**
 * Reads bytes from several sources. Calls procedures in turns, since most of them read the same file, row by
 * row.
 */
export function readInTurns(
  ps: PostScriptInterpreter,
  sources: readonly PsObject[],
  count: number,
): Uint8Array[] {
  // Files are read at once and count as complete. Other sources start with zeros, which remain
  // wherever data runs out.
  const readings = sources.map(source => {
    if (source instanceof PsFile) return { source, data: readFile(ps, source, count), at: count };
    ps.allocate(count);
    return { source, data: new Uint8Array(count), at: 0 };
  });
  for (let requests = 0; requests < MOST_PARTS && readings.some(({ at }) => at < count); requests++)
    for (const reading of readings) {
      const { source, data, at } = reading;
      if (at >= count) continue;
      const part = source instanceof PsArray ? ps.compute(source).at(-1) : source;
      // A plain string is used repeatedly until the count is reached: with 4 bytes for a count of
      // 10, it is copied at 0, 4 and 8, the last time cut to 2 bytes. An empty string or another
      // object ends this source.
      if (part instanceof PsString && part.len) {
        ps.charge(1 + part.len / 16);
        data.set(part.data().subarray(0, count - at), at);
        reading.at += part.len;
      } else reading.at = count;
    }
  return readings.map(({ data }) => data);
}

/**
 * Returns a view of the file's own bytes if there are enough, so callers mustn't write to the
 * result. Only a short read gets a new array, padded with zeros.
 */
function readFile(ps: PostScriptInterpreter, { source }: PsFile, count: number): Uint8Array {
  const { bytes, pos, end } = source;
  source.pos = Math.min(end, pos + count);
  const found = bytes.subarray(pos, source.pos);
  if (found.length === count) return found;
  ps.allocate(count);
  const data = new Uint8Array(count);
  data.set(found);
  return data;
}
