/*
 * Turns the flattened picture of a layered file into RGBA pixels. The sections before that picture
 * have no fixed size, so decodePsd finds each one by adding up the stored lengths, reading
 * big-endian numbers throughout. It then has one array of samples unpacked per needed channel, and
 * pixelsOf merges these into colors with a converter chosen once for the color mode. The size and
 * depth checks come first, so unusable files fail before the large arrays are allocated.
 */
import type { RasterImage } from '../../base/raster-image';
import { UserError } from '../../base/user-error';
import { labToSrgb } from '../color/icc/color-math';
import { pixelConverter } from '../paint/color';
import { ByteReader } from './byte-reader';
import { LARGEST_GROWTH, refuseHollowFile } from './hollow-files';
import { otherRgbProfile } from './other-rgb-profile';
import { packBitsDecode } from './pack-bits';
import { fullSample, newSamples, type SampleFormat, type Samples, unpackSamples } from './samples';
import { isPsd, MAX_PIXELS, startsWith } from './signatures';

/** The numbers of blocks with settings. */
const SETTING = { resolution: 1005, profile: 1039 };

const MODE = { bitmap: 0, indexed: 2, rgb: 3, cmyk: 4, multichannel: 7, lab: 9 } as const;
/** The number of color channels in each mode. All other modes have three. */
const COLOR_CHANNELS: Readonly<Record<number, number>> = { 0: 1, 1: 1, 2: 1, 4: 4, 8: 1 };

/**
 * Decodes the composite picture of a layered file, which is stored after its layers. Missing parts are black,
 * or transparent if the picture has an opacity.
 */
export function decodePsd(bytes: Uint8Array): RasterImage {
  if (!isPsd(bytes)) throw new Error('Not a PSD file');
  const reader = new ByteReader(bytes, false);
  const isLarge = reader.u16(4) === 2;
  const [count, height, width] = [reader.u16(12), reader.u32(14), reader.u32(18)];
  const [depth, mode] = [reader.u16(22), reader.u16(24)];
  if (!width || !height || width * height > MAX_PIXELS)
    throw new UserError('The PSD image size is not valid.');
  if (![1, 8, 16, 32].includes(depth)) throw new UserError('The color depth of this PSD is not supported.');

  const paletteAt = 30;
  const settingsAt = paletteAt + reader.u32(26);
  // The stored length of the settings excludes its own 4 bytes, hence the extra 4.
  const layersAt = settingsAt + 4 + reader.u32(settingsAt);
  const lengthBytes = isLarge ? 8 : 4;
  // The high word is multiplied because bit shifts in JavaScript work on 32 bits only. High word 1
  // and low word 16 give 4294967312.
  const lengthAt = (at: number) => (isLarge ? reader.u32(at) * 2 ** 32 + reader.u32(at + 4) : reader.u32(at));
  const layersLength = lengthAt(layersAt);
  const layerInfoAt = layersAt + lengthBytes;
  // A negative number of layers means that the composite picture has an opacity.
  const isTransparent =
    layersLength >= 8 && lengthAt(layerInfoAt) >= 2 && reader.i16(layerInfoAt + lengthBytes) < 0;

  refuseHollowFile((width * height * depth) / 8, bytes.length, LARGEST_GROWTH.plain);
  const colors = mode === MODE.multichannel ? count : (COLOR_CHANNELS[mode] ?? 3);
  const hasAlpha = isTransparent && count > colors;
  // Extra channels beyond the colors and the opacity are not unpacked. An RGB file with 5 channels
  // yields 4 planes if it is transparent, else 3. In multichannel mode, where every channel counts
  // as a color, hasAlpha is never true and at most three planes are read.
  const used = hasAlpha ? colors + 1 : Math.min(count, mode === MODE.multichannel ? 3 : colors);
  const format: SampleFormat = { bits: depth, isFloat: true };
  const stored = { reader, at: layerInfoAt + layersLength, isLarge, count, width, height, format };
  const planes = readPlanes(stored, used);
  const palette = bytes.subarray(paletteAt, settingsAt);
  // The resolution is a fixed-point number with 16 fractional bits, so a stored 4718592 means 72.
  // Without a usable block, ppi is 0.
  const [resolution, profile] = [SETTING.resolution, SETTING.profile].map(id =>
    findSetting(reader, settingsAt + 4, layersAt, id),
  );
  return {
    width,
    height,
    data: pixelsOf(planes, { size: width * height, mode, full: fullSample(format), hasAlpha, palette }),
    ppi: resolution && resolution.size >= 16 ? reader.u32(resolution.at) / 65_536 : 0,
    profile:
      mode === MODE.rgb && profile
        ? otherRgbProfile(bytes.subarray(profile.at, profile.at + profile.size))
        : undefined,
  };
}

/**
 * Walks the blocks from `start` and returns the position and size of the data in the first one
 * with the wanted number, or null. The walk ends at the first place that lacks the block
 * signature.
 */
function findSetting(
  reader: ByteReader,
  start: number,
  end: number,
  wanted: number,
): { at: number; size: number } | null {
  for (let at = start; at + 12 <= end && startsWith(reader.bytes, '8BIM', at); ) {
    const id = reader.u16(at + 4);
    const name = 1 + reader.u8(at + 6);
    // The name has a length byte in front, and both together are padded to an even size. A name of
    // 4 characters takes 5 bytes plus 1, so the size is at `at + 12`.
    const sizeAt = at + 6 + name + (name & 1);
    const size = reader.u32(sizeAt);
    if (id === wanted) return { at: sizeAt + 4, size };
    // Data of odd size are followed by a padding byte, which the size doesn't include.
    at = sizeAt + 4 + size + (size & 1);
  }
  return null;
}

interface StoredPlanes {
  reader: ByteReader;
  /** The position of the composite picture. */
  at: number;
  isLarge: boolean;
  /** The number of channels in the file. */
  count: number;
  width: number;
  height: number;
  format: SampleFormat;
}

/** Returns the values of the first `used` channels. */
function readPlanes(
  { reader, at, isLarge, count, width, height, format }: StoredPlanes,
  used: number,
): Samples[] {
  const { bytes } = reader;
  const compression = reader.u16(at);
  if (compression > 1)
    throw new UserError(
      'This PSD uses ZIP compression for its composite image, which is not supported. Save it with Maximize Compatibility.',
    );
  const rowBytes = Math.ceil((width * format.bits) / 8);
  const sizeBytes = isLarge ? 4 : 2;
  const packedSize = (row: number) => (isLarge ? reader.u32(at + 2 + 4 * row) : reader.u16(at + 2 + 2 * row));
  // Compressed data start with a table of the packed size of each row, for all channels in the
  // file and not just the used ones. With 3 channels, 100 rows and 2-byte sizes, the first row is
  // 602 bytes after `at`.
  let from = at + 2 + (compression ? count * height * sizeBytes : 0);
  // `from` runs on from one channel to the next, so the planes have to be read in order. Rows past
  // the end of the file keep their initial values.
  return Array.from({ length: used }, (_, channel) => {
    const plane = newSamples(width * height, format);
    for (let row = 0; row < height && from < bytes.length; row++) {
      const size = compression ? packedSize(channel * height + row) : rowBytes;
      const stored = bytes.subarray(from, from + size);
      const line = compression ? packBitsDecode(stored, rowBytes) : stored;
      unpackSamples(line, format, width, plane, row * width);
      from += size;
    }
    return plane;
  });
}

interface PixelOptions {
  size: number;
  mode: number;
  /** The value of full light. */
  full: number;
  /** Whether the last plane is the opacity. */
  hasAlpha: boolean;
  palette: Uint8Array;
}

function pixelsOf(planes: Samples[], options: PixelOptions): Uint8ClampedArray<ArrayBuffer> {
  const { size, full, hasAlpha } = options;
  const data = new Uint8ClampedArray(4 * size);
  const colorOf = colorReader(hasAlpha ? planes.slice(0, -1) : planes, options);
  const opacity = hasAlpha ? planes.at(-1) : undefined;
  for (let i = 0, to = 0; i < size; i++, to += 4) {
    const color = colorOf(i);
    const alpha = opacity ? opacity[i] / full : 1;
    // Partly transparent colors are stored as they look on white.
    const isMixed = alpha > 0 && alpha < 1;
    // Removes the white share and scales the rest back up. A stored 200 at half opacity becomes
    // (200 - 127.5) / 0.5 = 145. Fully transparent pixels are left alone, which avoids a division
    // by 0.
    const white = isMixed ? 255 * (1 - alpha) : 0;
    const share = isMixed ? alpha : 1;
    for (let k = 0; k < 3; k++) data[to + k] = (color[k] - white) / share;
    data[to + 3] = alpha * 255;
  }
  return data;
}

/**
 * Returns a function for the color of a pixel, with channels up to 255. It returns the same array each time.
 */
function colorReader(
  planes: Samples[],
  { mode, full, palette }: PixelOptions,
): (i: number) => readonly number[] {
  const color = [0, 0, 0];
  // Channels that the file lacks count as 0.
  const light = (channel: number, i: number) => (planes[channel]?.[i] ?? 0) / full;
  const gray = (value: number) => color.fill(value * 255);
  switch (mode) {
    case MODE.bitmap:
      return i => gray(1 - light(0, i));
    case MODE.indexed:
      return i => {
        // The palette holds 256 reds, then the greens, then the blues. Color 5 is at 5, 261 and
        // 517.
        for (let k = 0; k < 3; k++) color[k] = palette[256 * k + (planes[0]?.[i] ?? 0)] ?? 0;
        return color;
      };
    case MODE.rgb:
      return i => {
        for (let k = 0; k < 3; k++) color[k] = light(k, i) * 255;
        return color;
      };
    case MODE.cmyk: {
      // Inks are stored inverted: a full sample means no ink, and 0 means 100 percent.
      const ink = (channel: number, i: number) => (1 - light(channel, i)) * 100;
      const { toRgb } = pixelConverter();
      return i => {
        const { r, g, b } = toRgb({ c: ink(0, i), m: ink(1, i), y: ink(2, i), k: ink(3, i) });
        color[0] = r;
        color[1] = g;
        color[2] = b;
        return color;
      };
    }
    case MODE.multichannel:
      // Each channel darkens the others like a layer of ink: 0.5 and 0.8 give 0.4, which is gray
      // 102.
      return i => gray(planes.reduce((product, _, channel) => product * light(channel, i), 1));
    case MODE.lab:
      return i => labToSrgb(light(0, i) * 100, light(1, i) * 255 - 128, light(2, i) * 255 - 128);
    default:
      return i => gray(light(0, i));
  }
}
