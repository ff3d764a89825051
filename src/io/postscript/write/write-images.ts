import { jpegInfo } from '../../../base/image-bytes';
import { parseColorSpace } from '../../../engines/pdf/objects/color-spaces';
import { decodeSoftMask, type GrayImage, resampleNearest } from '../../../engines/pdf/objects/image-masks';
import { type DecodedStream, decodeStream, streamFilters } from '../../../engines/pdf/objects/stream-filters';
import { type PdfDict, PdfStream } from '../../../engines/pdf/objects/values';
import { colorSpaceToPs } from './pdf-object-to-ps';
import type { PdfToPostScript } from './pdf-to-postscript';
import { ascii85Steps, psNumber, psStrings } from './ps-syntax';

const LEFT_OUT = 'Some pictures could not be converted and were left out.';
const OPAQUE_PHOTOS =
  'Level 2 PostScript cannot mask images: transparent parts of JPEG images were drawn opaque.';
const HARD_EDGES = 'Soft image edges were blended with white where they are mostly opaque.';
const ON_WHITE = 'Image transparency was flattened on white.';

/** How many pixels are processed without letting the page run. */
const PIXELS_OF_STEP = 1 << 15;

/** The data of a picture, and the filter that decodes them. */
interface PictureData {
  bytes: Uint8Array;
  filter: '' | ' /FlateDecode filter' | ' /DCTDecode filter';
}

/** Returns the lines that draw a picture in the unit square. `fill` sets the color of stencils. */
export function* imageLines(
  ps: PdfToPostScript,
  stream: PdfStream,
  fill: string,
  decoded?: DecodedStream,
): Generator<void, string[]> {
  try {
    const lines = yield* linesOf(ps, stream, fill, decoded ?? decodeStream(stream));
    if (lines) return lines;
  } catch {
    // A damaged picture is left out like one that can't be converted.
  }
  ps.warnings.add(LEFT_OUT);
  return [];
}

function* linesOf(
  ps: PdfToPostScript,
  stream: PdfStream,
  fill: string,
  decoded: DecodedStream,
): Generator<void, string[] | null> {
  const { dict } = stream;
  const { bytes, image: codec } = decoded;
  const [width, height] = [dict.num('Width'), dict.num('Height')];
  if (!(width > 0 && height > 0)) return null;
  if (codec && codec !== 'DCTDecode') return null;
  if (dict.get('ImageMask') === true) {
    const stencil = pictureDict(width, height, 1, dict.numbers('Decode', 2) ?? [0, 1]);
    return yield* drawing(ps, fill, { bytes, filter: '' }, source => `<< ${stencil} ${source} >> imagemask`);
  }
  const space = parseColorSpace(ps.pdf, dict.get('ColorSpace'), null);
  const components = codec ? (jpegInfo(bytes)?.components ?? space.n) : space.n;
  const bits = codec ? 8 : dict.num('BitsPerComponent', 8);
  const decode =
    dict.numbers('Decode', 2 * components) ?? Array.from({ length: 2 * components }, (_, i) => i % 2);
  const picture = pictureDict(width, height, bits, decode);
  const color = `${colorSpaceToPs(dict.get('ColorSpace'), ps.pdf)} setcolorspace`;
  const unmasked = (source: string) => `<< ${picture} ${source} >> image`;
  let data = dataOf(ps, stream, decoded);
  const mask = maskOf(dict);
  if (!mask) return yield* drawing(ps, color, data, unmasked);

  yield;
  const canMask = ps.level > 2;
  const isSoft = mask.gray.some(alpha => alpha > 0 && alpha < 255);
  if (!canMask) ps.warnings.add(codec ? OPAQUE_PHOTOS : ON_WHITE);
  else if (isSoft) ps.warnings.add(HARD_EDGES);
  if (!codec && bits === 8 && (isSoft || !canMask)) {
    const opacity = resampleNearest(mask.gray as Uint8Array<ArrayBuffer>, mask, { width, height }, 1);
    const white = space.kind === 'rgb' || space.kind === 'gray' ? 255 : 0;
    data = { bytes: yield* laidOnPaper(bytes, opacity, components, white), filter: '' };
  }
  if (!canMask) return yield* drawing(ps, color, data, unmasked);
  const shape = pictureDict(mask.width, mask.height, 1, [1, 0]);
  const masked = (source: string) =>
    `<< /ImageType 3 /InterleaveType 3 /DataDict << ${picture} ${source} >>` +
    ` /MaskDict << ${shape} /DataSource TQmask >> >> image`;
  return [...(yield* maskData(ps, mask.bits)), ...(yield* drawing(ps, color, data, masked))];
}

/** Returns the data of a picture, still packed if PostScript can unpack them. */
function dataOf(
  { level }: PdfToPostScript,
  { dict, raw }: PdfStream,
  { bytes, image: codec }: DecodedStream,
): PictureData {
  if (codec) return { bytes, filter: ' /DCTDecode filter' };
  const [first, ...others] = streamFilters(dict);
  const isFlate = first?.name === 'FlateDecode' && !first.parms && !others.length;
  return isFlate && level > 2 ? { bytes: raw, filter: ' /FlateDecode filter' } : { bytes, filter: '' };
}

/** Blends samples with a paper color, by the opacity of each pixel. */
function* laidOnPaper(
  samples: Uint8Array,
  opacity: Uint8Array,
  components: number,
  paper: number,
): Generator<void, Uint8Array> {
  const blended = new Uint8Array(samples.length);
  for (let pixel = 0, at = 0; at < samples.length; pixel++) {
    const alpha = opacity[pixel];
    const under = paper * (255 - alpha);
    for (const end = at + components; at < end; at++)
      blended[at] = alpha === 255 ? samples[at] : Math.round((samples[at] * alpha + under) / 255);
    if (pixel % PIXELS_OF_STEP === 0) yield;
  }
  return blended;
}

function pictureDict(width: number, height: number, bits: number, decode: readonly number[]): string {
  return (
    `/ImageType 1 /Width ${width} /Height ${height} /BitsPerComponent ${bits}` +
    ` /ImageMatrix [${width} 0 0 ${-height} 0 ${height}] /Decode [${decode.map(value => psNumber(value)).join(' ')}]`
  );
}

/** Returns the opacity of the pixels, and a bit for each that is mostly opaque; null if all of them are. */
function maskOf(dict: PdfDict): (GrayImage & { bits: Uint8Array }) | null {
  const soft = dict.get('SMask');
  const mask = soft instanceof PdfStream ? decodeSoftMask(soft) : null;
  if (!mask) return null;
  const { bits, opaque } = alphaMaskBits(mask.gray, mask.width, mask.height);
  return opaque ? null : { ...mask, bits };
}

/** Returns a bit for each pixel that is mostly opaque, and whether all of them are. */
function alphaMaskBits(
  alpha: ArrayLike<number>,
  width: number,
  height: number,
): { bits: Uint8Array; opaque: boolean } {
  const rowBytes = Math.ceil(width / 8);
  const bits = new Uint8Array(rowBytes * height);
  let opaque = true;
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i++)
      if (alpha[i] >= 128) bits[y * rowBytes + (x >> 3)] |= 128 >> (x & 7);
      else opaque = false;
  return { bits, opaque };
}

/**
 * Returns the lines that draw with data. The data follow these lines. For content that is drawn repeatedly,
 * they are in strings.
 */
function* drawing(
  ps: PdfToPostScript,
  color: string,
  { bytes, filter }: PictureData,
  draw: (source: string) => string,
): Generator<void, string[]> {
  if (ps.isRepeated) {
    const parts = ps.define(psStrings(bytes));
    return [`q ${color}`, `/TQparts ${parts} def /TQat 0 def`, draw(`/DataSource {TQnext}${filter}`), 'Q'];
  }
  // Use a single procedure, so that the data aren't executed as part of the program.
  const picture = draw(`/DataSource TQdata${filter}`);
  return [`q ${color}`, `TQopen {${picture} TQdone} exec`, yield* ascii85Steps(bytes), 'Q'];
}

function* maskData(ps: PdfToPostScript, bits: Uint8Array): Generator<void, string[]> {
  if (!ps.isRepeated)
    return [
      '/TQmask currentfile /ASCII85Decode filter /ReusableStreamDecode filter',
      yield* ascii85Steps(bits),
      'def',
    ];
  return [`${ps.define(psStrings(bits))} TQfile /TQmask exch def`];
}
