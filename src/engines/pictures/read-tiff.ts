import { inflateBytes } from '../../base/inflate';
import { lzwDecode } from '../../base/lzw';
import type { RasterImage } from '../../base/raster-image';
import { UserError } from '../../base/user-error';
import { decodeCCITT } from '../codecs/fax';
import { LARGEST_GROWTH, refuseHollowFile } from './hollow-files';
import { otherRgbProfile } from './other-rgb-profile';
import { packBitsDecode } from './pack-bits';
import { fullSample, newSamples, type SampleFormat, type Samples, unpackSamples } from './samples';
import { isTiff, MAX_PIXELS } from './signatures';
import { COLOR_MODEL, TAG, TiffDirectory } from './tiff-directory';
import { type TiffColors, tiffPixels } from './tiff-pixels';
import { turnUpright } from './turn-upright';

/** The maximum size of the values in bytes, both in the file and in memory. */
const MAX_BYTES = 2 ** 30;

/**
 * Reads the first picture of a TIFF file, and rotates it upright. Damaged parts stay dark. Throws an error
 * for the user if the picture can't be read. For a picture that `isFaxCoded`, the codecs have to be loaded
 * first.
 */
export function readTiff(bytes: Uint8Array): RasterImage {
  if (!isTiff(bytes)) throw new Error('Not a TIFF file');
  const file = new TiffDirectory(bytes);
  const layout = layoutOf(file);
  const { width, height } = layout;
  const colors: TiffColors = {
    model: file.value(TAG.colors, layout.samples >= 3 ? COLOR_MODEL.rgb : COLOR_MODEL.gray),
    palette: file.list(TAG.palette),
    extra: file.list(TAG.extraSamples),
  };
  const data = tiffPixels(readSamples(file, layout), layout.samples, fullSample(layout), colors);
  const perInch = file.value(TAG.resolutionUnit, 2) === 3 ? 2.54 : 1;
  const ppi = file.value(TAG.xResolution, 0) * perInch;
  const profile = colors.model === COLOR_MODEL.rgb ? otherRgbProfile(file.bytes(TAG.profile)) : undefined;
  return turnUpright(
    { width, height, data, ppi, profile, isFirst: file.hasOthers },
    file.value(TAG.orientation, 1),
  );
}

/**
 * How a picture is divided into strips or tiles, which are chunks of the same size. There is one set of
 * chunks for all channels, or one for each.
 */
interface Layout extends SampleFormat {
  width: number;
  height: number;
  /** The number of values per pixel. */
  samples: number;
  planes: number;
  isTiled: boolean;
  chunkWidth: number;
  chunkHeight: number;
  /** The number of bytes in a row of a chunk. */
  rowBytes: number;
}

function layoutOf(file: TiffDirectory): Layout {
  const positive = (tag: number, usual: number) => file.value(tag, 0) || usual;
  const width = file.value(TAG.width, 0);
  const height = file.value(TAG.height, 0);
  if (!width || !height) throw new UserError('The TIFF image has no size');
  const samples = positive(TAG.samples, 1);
  const planes = file.value(TAG.planes, 1) === 2 ? samples : 1;
  const isTiled = file.value(TAG.tileWidth, 0) > 0;
  const chunkWidth = positive(TAG.tileWidth, width);
  const chunkHeight = isTiled
    ? positive(TAG.tileHeight, height)
    : Math.min(height, positive(TAG.rowsPerStrip, height));
  const bits = positive(TAG.bits, 1);
  const isFloat = file.value(TAG.sampleFormat, 1) === 3;
  if (isFloat ? bits !== 32 : bits > 16 && bits !== 32)
    throw new UserError(
      'This TIFF color depth is not supported. Save the TIFF with 8 or 16 bits per channel.',
    );
  const rowBytes = Math.ceil((chunkWidth * (samples / planes) * bits) / 8);
  const stored =
    rowBytes * chunkHeight * Math.ceil(width / chunkWidth) * Math.ceil(height / chunkHeight) * planes;
  const read = width * height * samples * Math.ceil(bits / 8);
  if (width * height > MAX_PIXELS || Math.max(stored, read) > MAX_BYTES)
    throw new UserError('The TIFF image is too large.');
  const { littleEndian, bytes } = file.reader;
  refuseHollowFile(stored, bytes.length, growthOf(file.value(TAG.compression, 1), rowBytes));
  return {
    width,
    height,
    samples,
    planes,
    isTiled,
    chunkWidth,
    chunkHeight,
    rowBytes,
    bits,
    isFloat,
    littleEndian,
  };
}

/** Returns how many times as large as its data a picture may be. In fax codes, a row has at least one bit. */
function growthOf(compression: number, rowBytes: number): number {
  if (compression === 1) return LARGEST_GROWTH.plain;
  return compression >= 2 && compression <= 4 ? 8 * rowBytes : LARGEST_GROWTH.packed;
}

/** Returns the values of all pixels, pixel by pixel. */
function readSamples(file: TiffDirectory, layout: Layout): Samples {
  const { width, height, samples, planes, isTiled, chunkWidth, chunkHeight, rowBytes } = layout;
  const unpack = unpacker(file, chunkWidth);
  const undo = undoPrediction(file, layout);
  const { bytes } = file.reader;
  const offsets = file.list(isTiled ? TAG.tileOffsets : TAG.stripOffsets);
  const byteCounts = file.list(isTiled ? TAG.tileByteCounts : TAG.stripByteCounts);
  const across = Math.ceil(width / chunkWidth);
  const down = Math.ceil(height / chunkHeight);
  const all = newSamples(width * height * samples, layout);
  const perPixel = samples / planes;
  for (let chunk = 0; chunk < Math.min(offsets.length, across * down * planes); chunk++) {
    const offset = offsets[chunk];
    if (offset >= bytes.length) continue;
    const plane = Math.floor(chunk / (across * down));
    const left = (chunk % across) * chunkWidth;
    const top = (Math.floor(chunk / across) % down) * chunkHeight;
    const rows = Math.min(chunkHeight, height - top);
    const stored = bytes.subarray(offset, offset + (byteCounts[chunk] || bytes.length));
    const data = unpack(stored, rowBytes * (isTiled ? chunkHeight : rows));
    for (let row = 0; row < rows; row++) {
      const line = data.subarray(row * rowBytes, (row + 1) * rowBytes);
      undo(line);
      const start = ((top + row) * width + left) * samples + plane;
      const count = Math.min(chunkWidth, width - left) * perPixel;
      unpackSamples(line, layout, count, all, start, planes > 1 ? samples : 1);
    }
  }
  return all;
}

/** Decodes a chunk to at most `length` bytes. The result may be changed. */
type Unpack = (data: Uint8Array, length: number) => Uint8Array;

function unpacker(file: TiffDirectory, columns: number): Unpack {
  const compression = file.value(TAG.compression, 1);
  const unpack = UNPACKERS.get(compression) ?? faxUnpacker(compression, file, columns);
  if (!unpack) throw new UserError('This TIFF compression is not supported.');
  return file.value(TAG.fillOrder, 1) === 2
    ? (data, length) =>
        unpack(
          data.map(byte => REVERSED[byte]),
          length,
        )
    : unpack;
}

const inflated: Unpack = (data, length) => {
  try {
    return inflateBytes(data, length);
  } catch {
    return new Uint8Array();
  }
};

const jpeg: Unpack = () => {
  throw new UserError(
    'JPEG-compressed TIFF images are not supported. Save the TIFF with LZW, ZIP or no compression.',
  );
};

const UNPACKERS = new Map<number, Unpack>([
  [1, (data, length) => data.slice(0, length)],
  [5, (data, length) => lzwDecode(data, 1, length)],
  [6, jpeg],
  [7, jpeg],
  [8, inflated],
  [32946, inflated],
  [32773, packBitsDecode],
]);

/**
 * Returns the decoder for fax codes; null for other compressions. Rows may start with a new byte, with a
 * code, or with neither.
 */
function faxUnpacker(compression: number, file: TiffDirectory, columns: number): Unpack | null {
  if (compression < 2 || compression > 4) return null;
  const looksAbove = compression === 3 && file.value(TAG.faxOptions, 0) & 1;
  const options = {
    K: compression === 4 ? -1 : looksAbove ? 1 : 0,
    columns,
    byteAlign: compression === 2,
    blackIs1: true,
  };
  const rowBytes = Math.ceil(columns / 8);
  return (data, length) => decodeCCITT(data, { ...options, rows: Math.ceil(length / rowBytes) }).data;
}

/** Each byte with its bits in reverse order. */
const REVERSED = Uint8Array.from({ length: 256 }, (_, byte) => {
  let result = 0;
  for (let bit = 0; bit < 8; bit++) result |= ((byte >> bit) & 1) << (7 - bit);
  return result;
});

/**
 * Returns a function that restores a row of values. Some files store the differences from the previous pixel.
 */
function undoPrediction(file: TiffDirectory, layout: Layout): (row: Uint8Array) => void {
  const predictor = file.value(TAG.predictor, 1);
  const { bits, isFloat, samples, planes, littleEndian } = layout;
  const step = samples / planes;
  const addBytes = (row: Uint8Array) => {
    for (let i = step; i < row.length; i++) row[i] += row[i - step];
  };
  if (predictor === 2 && bits === 8) return addBytes;
  if (predictor === 2 && bits === 16)
    return row => {
      const view = new DataView(row.buffer, row.byteOffset, row.byteLength);
      for (let at = 2 * step; at + 2 <= row.length; at += 2) {
        const before = view.getUint16(at - 2 * step, littleEndian);
        view.setUint16(at, view.getUint16(at, littleEndian) + before, littleEndian);
      }
    };
  if (predictor === 3 && isFloat)
    return row => {
      addBytes(row);
      // The highest bytes of all numbers come first, then the next ones.
      const bytes = row.slice();
      const count = row.length >> 2;
      for (let i = 0; i < count; i++)
        for (let k = 0; k < 4; k++) row[4 * i + (littleEndian ? 3 - k : k)] = bytes[k * count + i];
    };
  return () => {};
}
