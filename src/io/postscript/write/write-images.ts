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
  { bytes, image: codec }: DecodedStream,
): Generator<void, string[] | null> {
  const { dict } = stream;
  const [width, height] = [dict.num('Width'), dict.num('Height')];
  if (!(width > 0 && height > 0)) return null;
  if (codec && codec !== 'DCTDecode') return null;
  if (dict.get('ImageMask') === true) {
    const decode = dict.numbers('Decode', 2) ?? [0, 1];
    const picture = pictureDict(width, height, 1, decode);
    return yield* drawing(ps, fill, { bytes, filter: '' }, source => `<< ${picture} ${source} >> imagemask`);
  }
  const space = parseColorSpace(ps.pdf, dict.get('ColorSpace'), null);
  const components = codec ? (jpegInfo(bytes)?.components ?? space.n) : space.n;
  const isFlat = streamFilters(dict).length === 1 && streamFilters(dict)[0].name === 'FlateDecode';
  const data: PictureData = codec
    ? { bytes, filter: ' /DCTDecode filter' }
    : ps.level > 2 && isFlat && !streamFilters(dict)[0].parms
      ? { bytes: stream.raw, filter: ' /FlateDecode filter' }
      : { bytes, filter: '' };
  const bits = codec ? 8 : dict.num('BitsPerComponent', 8);
  const decode =
    dict.numbers('Decode', 2 * components) ?? Array.from({ length: 2 * components }, (_, i) => i % 2);
  const picture = pictureDict(width, height, bits, decode);
  const chosen = `${colorSpaceToPs(dict.get('ColorSpace'), ps.pdf)} setcolorspace`;
  const mask = maskOf(dict);
  if (!mask) return yield* drawing(ps, chosen, data, source => `<< ${picture} ${source} >> image`);

  const isSoft = mask.gray.some(alpha => alpha > 0 && alpha < 255);
  yield;
  // Blend partly transparent pixels with white.
  function* onWhite(soft: GrayImage): Generator<void, PictureData> {
    const paper = space.kind === 'rgb' || space.kind === 'gray' ? 255 : 0;
    const gray = resampleNearest(soft.gray as Uint8Array<ArrayBuffer>, soft, { width, height }, 1);
    return { bytes: yield* laidOnPaper(bytes, gray, components, paper), filter: '' };
  }
  if (ps.level < 3) {
    ps.warnings.add(codec ? OPAQUE_PHOTOS : ON_WHITE);
    const shown = codec ? data : yield* onWhite(mask);
    return yield* drawing(ps, chosen, shown, source => `<< ${picture} ${source} >> image`);
  }
  if (isSoft) ps.warnings.add(HARD_EDGES);
  const shape = pictureDict(mask.width, mask.height, 1, [1, 0]);
  const lines = yield* maskData(ps, alphaMaskBits(mask.gray, mask.width, mask.height).bits);
  const shown = isSoft && !codec && bits === 8 ? yield* onWhite(mask) : data;
  return [
    ...lines,
    ...(yield* drawing(
      ps,
      chosen,
      shown,
      source =>
        `<< /ImageType 3 /InterleaveType 3 /DataDict << ${picture} ${source} >>` +
        ` /MaskDict << ${shape} /DataSource TQmask >> >> image`,
    )),
  ];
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

/** Returns the opacity of the pixels; null if all are opaque. */
function maskOf(dict: PdfDict): GrayImage | null {
  const soft = dict.get('SMask');
  const mask = soft instanceof PdfStream ? decodeSoftMask(soft) : null;
  return mask && !alphaMaskBits(mask.gray, mask.width, mask.height).opaque ? mask : null;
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
