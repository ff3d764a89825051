import type { PackedImage } from '../../../base/encode-png';
import { jpegInfo } from '../../../base/image-bytes';
import type { PaletteColor, RasterImage } from '../../../base/raster-image';
import { MOST_PIXELS } from '../../codecs/limits';
import {
  type ColorDocument,
  DEVICE_SPACES,
  decodeRanges,
  type PdfColorSpace,
  parseColorSpace,
} from './color-spaces';
import { decodeImageData, type ImageSamples, notYetDecoded } from './image-codecs';
import {
  decodeExplicitMask,
  decodeSoftMask,
  type GrayImage,
  pixelSamples,
  resampleNearest,
  stencilShows,
} from './image-masks';
import { decodeStream } from './stream-filters';
import { dictOf, type PdfDict, PdfStream } from './values';

/** A decoded picture, in the form that takes the least memory. */
export type DecodedImage =
  /** An original JPEG file that browsers show correctly. */
  | { kind: 'jpeg'; width: number; height: number; bytes: Uint8Array; alpha: GrayImage | null }
  /** `isBlack` is true for a CMYK picture that only has black ink. */
  | ({ kind: 'rgba'; isBlack?: boolean } & RasterImage)
  /** `stencil` is true for a picture that was painted in a single color. */
  | ({ kind: 'packed'; stencil: boolean } & PackedImage);

/** The streams that `decodeAhead` has to decode first. */
export interface DeferredImage {
  kind: 'deferred';
  streams: PdfStream[];
}

export interface ImageOptions {
  /** The color of stencils, from 0 to 1. */
  fillRGB?: readonly number[];
}

/** Decodes a picture with its masks. Returns null if it has no size. Throws if its data can't be read. */
export function decodeImage(
  doc: ColorDocument,
  image: PdfStream,
  resources: PdfDict | null,
  { fillRGB = [0, 0, 0] }: ImageOptions = {},
): DecodedImage | DeferredImage | null {
  const { dict } = image;
  const [w, h] = [dict.num('Width', dict.num('W')), dict.num('Height', dict.num('H'))].map(Math.floor);
  if (!(w > 0 && h > 0)) return null;
  const isStencil = dict.get('ImageMask') === true;
  const jpeg = isStencil ? null : plainJpeg(doc, image, resources);
  const streams = notYetDecoded(image, { keepsJpeg: !!jpeg });
  if (streams.length) return { kind: 'deferred', streams };
  if (jpeg) {
    const mask = dict.get('SMask');
    return {
      kind: 'jpeg',
      ...jpeg,
      alpha: mask instanceof PdfStream ? orNull(() => decodeSoftMask(mask)) : null,
    };
  }

  const data = decodeImageData(image);
  const { width = w, height = h } = data;
  const size = { width, height };
  if (isStencil) return stencil(dict, data, size, fillRGB);
  const bits = data.bpc || dict.num('BitsPerComponent') || 8;
  const given = spaceOf(doc, dict, data, resources);
  const isBlack =
    given.kind === 'cmyk' && bits === 8 && holdsOnlyBlack(data, rangesOf(given, bits, dict, data));
  const space = isBlack ? BLACK_PLATE : given;
  const hasMask = ['SMask', 'Mask'].some(key => {
    const mask = dict.get(key);
    return mask instanceof PdfStream || Array.isArray(mask);
  });
  if (space.n === 1 && bits <= 8 && (data.comps ?? 1) === 1 && !hasMask) {
    const [[low, high]] = rangesOf(space, bits, dict, data);
    const palette = Array.from({ length: 2 ** bits }, (_, value) =>
      toBytes(pixelColor(space, [low + (value / (2 ** bits - 1)) * (high - low)])),
    );
    return { kind: 'packed', stencil: false, ...size, bits, data: data.bytes, palette };
  }
  if (width * height > MOST_PIXELS) throw new Error('This picture is too large.');
  return {
    kind: 'rgba',
    ...(isBlack && { isBlack }),
    ...masked(dict, data, space, pixelsOf(dict, data, size, space, bits)),
  };
}

/**
 * Returns a JPEG file that browsers show correctly; null if there is none. Resets its orientation, since
 * browsers would rotate the picture, which the PDF file has already done.
 */
function plainJpeg(doc: ColorDocument, image: PdfStream, resources: PdfDict | null) {
  const { dict } = image;
  const { bytes, image: codec, parms } = decodeStream(image);
  if (codec !== 'DCTDecode' || dict.get('Mask') || parms?.has('ColorTransform')) return null;
  // If the picture was blended with a color for its soft edges, that color has to be removed.
  if (dictOf(dict.get('SMask'))?.has('Matte')) return null;
  const info = jpegInfo(bytes);
  if (!info || (info.components !== 1 && info.components !== 3)) return null;
  const decode = dict.numbers('Decode');
  if (decode?.some((value, i) => value !== i % 2)) return null;
  const given = dict.get('ColorSpace');
  const space = given ? parseColorSpace(doc, given, resources) : null;
  if (space && (space.n !== info.components || !['gray', 'rgb'].includes(space.kind))) return null;
  const { width, height, orientation, orientationAt } = info;
  if (orientation === 1) return { width, height, bytes };
  const upright = bytes.slice();
  upright[orientationAt] = 1;
  return { width, height, bytes: upright };
}

function orNull<T>(work: () => T): T | null {
  try {
    return work();
  } catch {
    return null;
  }
}

/**
 * Returns the color that pixels show. Pure black ink becomes a gray that is later printed in black ink again.
 */
export function pixelColor(space: PdfColorSpace, components: readonly number[]): readonly number[] {
  const inks = space.kind === 'indexed' ? null : space.toCmyk?.(components);
  if (!inks || inks.c || inks.m || inks.y) return space.toRGB(components);
  return new Array<number>(3).fill(1 - inks.k / 100);
}

/** For CMYK pictures with black ink only. Converts it like `pixelColor`. */
const BLACK_PLATE: PdfColorSpace = {
  kind: 'cmyk',
  n: 4,
  initial: [0, 0, 0, 1],
  toRGB: inks => new Array<number>(3).fill(1 - inks[3]),
};

function holdsOnlyBlack({ bytes, comps = 4 }: ImageSamples, ranges: [number, number][]): boolean {
  const none = ranges.map(([low]) => (low ? 255 : 0));
  return bytes.every((value, i) => i % comps > 2 || value === none[i % comps]);
}

const toBytes = (rgb: ArrayLike<number>): PaletteColor =>
  [0, 1, 2].map(i => byte(rgb[i])) as unknown as PaletteColor;
const byte = (channel: number) => Math.max(0, Math.min(255, Math.round(channel * 255))) || 0;

function stencil(
  dict: PdfDict,
  { bytes, bpc }: ImageSamples,
  { width, height }: { width: number; height: number },
  fillRGB: readonly number[],
): DecodedImage {
  const bits = bpc || 1;
  const shows = stencilShows(dict);
  const length = Math.ceil((width * bits) / 8) * height;
  // Areas without data stay empty.
  const data = bytes.length >= length ? bytes : new Uint8Array(length).fill(shows ? 0 : 255);
  if (data !== bytes) data.set(bytes);
  const alpha = Array.from({ length: 2 ** bits }, (_, value) => (value > 0 === shows ? 255 : 0));
  const palette = alpha.map(() => toBytes(fillRGB));
  return { kind: 'packed', stencil: true, width, height, bits, data, palette, alpha };
}

/** Returns the color space of the samples, from the file or from the codec. */
function spaceOf(
  doc: ColorDocument,
  dict: PdfDict,
  data: ImageSamples,
  resources: PdfDict | null,
): PdfColorSpace {
  const given = dict.get('ColorSpace', 'CS');
  const space = given ? parseColorSpace(doc, given, resources) : null;
  const { comps } = data;
  if (!comps) return space ?? DEVICE_SPACES.gray;
  if (space && space.kind !== 'pattern' && space.n <= comps) return space;
  const colors = comps - (data.alpha ? 1 : 0);
  return DEVICE_SPACES[data.space ?? (colors >= 4 ? 'cmyk' : colors === 3 ? 'rgb' : 'gray')];
}

/** Returns the values for the lowest and highest sample of each component. JPEG 2000 defines them itself. */
function rangesOf(
  space: PdfColorSpace,
  bits: number,
  dict: PdfDict,
  { space: own }: ImageSamples,
): [number, number][] {
  const decode = own ? null : dict.numbers('Decode');
  return decodeRanges(space, bits).map((range, i) =>
    decode && decode.length >= 2 * i + 2 ? [decode[2 * i], decode[2 * i + 1]] : range,
  );
}

/** Whether samples include an opacity, which is possible in JPEG 2000. */
function bringsAlpha({ space: own, comps = 0 }: ImageSamples, { n }: PdfColorSpace): boolean {
  return !!own && comps > n;
}

/** The maximum number of converted colors to cache for a picture. */
const MOST_COLORS = 65_536;

function pixelsOf(
  dict: PdfDict,
  source: ImageSamples,
  { width, height }: { width: number; height: number },
  space: PdfColorSpace,
  bits: number,
): RasterImage {
  const { bytes, comps } = source;
  const { n } = space;
  const step = comps ?? n;
  const hasAlpha = bringsAlpha(source, space);
  const samples = pixelSamples(bytes, width, height, step, bits);
  const count = width * height;
  const data = new Uint8ClampedArray(4 * count);
  const full = 2 ** bits - 1;
  const ranges = rangesOf(space, bits, dict, source);
  const isPlain = space === DEVICE_SPACES.rgb && bits === 8 && !dict.has('Decode');
  const key = dict.numbers('Mask', 2 * n);
  const known = new Map<number, number>();
  const components = new Array<number>(n);
  const convert = space.forPixels ?? space.toRGB;
  const colorAt = (from: number): number => {
    // A number for fast lookups. Four components of 16 bits are too large for it.
    let id = 0;
    for (let k = 0; k < n; k++) id = id * (full + 1) + samples[from + k];
    const isExact = id <= Number.MAX_SAFE_INTEGER;
    const found = isExact ? known.get(id) : undefined;
    if (found !== undefined) return found;
    for (let k = 0; k < n; k++) {
      const [low, high] = ranges[k];
      components[k] = low + (samples[from + k] / full) * (high - low);
    }
    const rgb = convert(components);
    const color = (byte(rgb[0]) << 16) | (byte(rgb[1]) << 8) | byte(rgb[2]);
    if (isExact && known.size < MOST_COLORS) known.set(id, color);
    return color;
  };
  for (let i = 0, from = 0, to = 0; i < count; i++, from += step, to += 4) {
    if (isPlain) {
      data[to] = samples[from];
      data[to + 1] = samples[from + 1];
      data[to + 2] = samples[from + 2];
    } else {
      const color = colorAt(from);
      data[to] = color >> 16;
      data[to + 1] = (color >> 8) & 255;
      data[to + 2] = color & 255;
    }
    data[to + 3] = hasAlpha ? (255 * samples[from + n]) / full : 255;
    if (!key) continue;
    let isKey = true;
    for (let k = 0; isKey && k < n; k++)
      isKey = samples[from + k] >= key[2 * k] && samples[from + k] <= key[2 * k + 1];
    if (isKey) data[to + 3] = 0;
  }
  return { width, height, data };
}

/** Applies masks to the pixels of a picture. If a mask has a higher resolution, the picture gets it, too. */
function masked(
  dict: PdfDict,
  source: ImageSamples,
  space: PdfColorSpace,
  picture: RasterImage,
): RasterImage {
  const [soft, explicit] = [dict.get('SMask'), dict.get('Mask')];
  const softMask = soft instanceof PdfStream ? orNull(() => decodeSoftMask(soft)) : null;
  // A mask in the file replaces the opacity in the picture, unless the file wants that one.
  if (bringsAlpha(source, space) && softMask && !(dict.num('SMaskInData') > 0))
    for (let at = 3; at < picture.data.length; at += 4) picture.data[at] = 255;
  const mask =
    softMask ?? (explicit instanceof PdfStream ? orNull(() => decodeExplicitMask(explicit)) : null);
  if (!mask) return picture;
  const matte = softMask && (soft as PdfStream).dict.numbers('Matte', space.n);
  if (matte && mask.width === picture.width && mask.height === picture.height)
    removeMatte(picture.data, mask.gray, toBytes(space.toRGB(matte)));
  const size = { width: Math.max(picture.width, mask.width), height: Math.max(picture.height, mask.height) };
  const target = size.width * size.height <= MOST_PIXELS ? size : picture;
  const data = resampleNearest(picture.data, picture, target, 4);
  const gray = resampleNearest(mask.gray, mask, target, 1);
  for (let i = 0, at = 3; i < gray.length; i++, at += 4) data[at] = (data[at] * gray[i]) / 255;
  return { width: target.width, height: target.height, data };
}

/** Removes the color with which transparent pixels were blended, since it would show as a fringe. */
function removeMatte(data: Uint8ClampedArray, gray: Uint8Array, matte: PaletteColor): void {
  for (let i = 0, at = 0; i < gray.length; i++, at += 4) {
    if (!gray[i] || gray[i] === 255) continue;
    for (let k = 0; k < 3; k++) data[at + k] = matte[k] + ((data[at + k] - matte[k]) * 255) / gray[i];
  }
}
