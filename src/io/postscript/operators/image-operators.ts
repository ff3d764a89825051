/*
 * Draws pictures and stencils by turning them into PDF image streams for the PDF interpreter.
 * Operands or dictionaries become a Picture, streamOf reads its samples, and draw places the
 * result. Sample data often sits in the program right after the operator, so it is read even when
 * nothing gets drawn. One-bit pictures in a spot ink take a separate path that draws them as
 * stencils.
 */
import { invertMatrix, multiplyMatrix, scaleMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import { deviceColorSpace, parseColorSpace } from '../../../engines/pdf/objects/color-spaces';
import { pixelSamples } from '../../../engines/pdf/objects/image-masks';
import { PdfDict, PdfName, PdfStream, type PdfValue } from '../../../engines/pdf/objects/values';
import { drawImage } from '../../pdf/read/draw-images';
import type { Work } from '../../pdf/read/operators';
import { readData, readInTurns } from '../filters';
import type { PostScriptInterpreter } from '../interpreter';
import { numbersIn, readMatrix } from '../matrices';
import { PsArray, PsDict, PsError, PsFile, type PsObject, type PsOperators, PsString } from '../objects';

/**
 * Limits the width times the height, before any samples are read or memory is set aside.
 */
const MOST_PIXELS = 50_000_000;

interface Picture {
  width: number;
  height: number;
  bits: number;
  /** Maps user space to pixels. */
  matrix: Matrix;
  /** One source for all components, or one for each. */
  sources: readonly PsObject[];
  /** Absent for stencils. */
  space?: PdfValue;
  /**
   * If empty or absent, the stream gets no entry and the default of the PDF applies.
   */
  decode?: readonly number[];
  interpolate?: boolean;
}

const DEVICES: Readonly<Record<number, string>> = { 1: 'DeviceGray', 3: 'DeviceRGB', 4: 'DeviceCMYK' };

/** Converts a picture to a PDF stream for the PDF interpreter. */
function streamOf(ps: PostScriptInterpreter, picture: Picture): PdfStream {
  const { width, height, sources, space, decode } = picture;
  // Written as a negated test so that NaN fails as well.
  if (!(width > 0 && height > 0 && width * height <= MOST_PIXELS)) throw new PsError('rangecheck', 'image');
  const dict = new PdfDict();
  const entries: Record<string, PdfValue> = {
    Width: width,
    Height: height,
    BitsPerComponent: picture.bits,
    ...(decode?.length ? { Decode: [...decode] } : {}),
    ...(space === undefined ? { ImageMask: true } : { ColorSpace: space }),
    ...(picture.interpolate ? { Interpolate: true } : {}),
  };
  for (const [key, value] of Object.entries(entries)) dict.set(key, value);
  const [source] = sources;
  // Keep JPEG pictures as they are.
  if (sources.length === 1 && source instanceof PsFile && source.jpeg && space !== undefined) {
    // The bytes stay encoded, and the filter entry tells the PDF interpreter how to decode them.
    dict.set('Filter', PdfName.get('DCTDecode'));
    return new PdfStream(dict, source.rest());
  }
  // Stencils have one component. A color space that reports none is treated as having one too.
  const components = space === undefined ? 1 : parseColorSpace(ps.it.doc, space).n || 1;
  return new PdfStream(dict, samplesOf(ps, picture, components));
}

function samplesOf(ps: PostScriptInterpreter, picture: Picture, components: number): Uint8Array {
  const { width, height, bits, sources } = picture;
  // Rows are padded to whole bytes: 10 pixels with 1 bit take 2 bytes, not 1.25.
  const rowBytes = (count: number) => Math.ceil((width * count * bits) / 8);
  if (sources.length === 1) return readData(ps, sources[0], rowBytes(components) * height).slice();
  // Combine separate components, with 8 bits each.
  const all = new Uint8Array(width * height * sources.length);
  ps.allocate(all.length);
  // Stretches samples to the range of a byte. With 4 bits the factor is 17, so 15 becomes 255.
  const scale = 255 / (2 ** bits - 1);
  for (const [k, channel] of readInTurns(ps, sources, rowBytes(1) * height).entries()) {
    const samples = pixelSamples(channel, width, height, 1, bits);
    // Source k fills every position that belongs to its component. With three sources, pixel 2 of
    // source 1 goes to 1 + 2 * 3 = 7.
    for (let i = 0, to = k; i < samples.length; i++, to += sources.length) all[to] = samples[i] * scale;
  }
  return all;
}

function* draw(ps: PostScriptInterpreter, picture: Picture, mask?: PdfValue): Work {
  const { gs, it } = ps;
  ps.lastFill = null;
  const stream = streamOf(ps, picture);
  // Separate sources were widened to bytes when they were combined, so the bits of the picture no
  // longer hold.
  if (picture.sources.length > 1) stream.dict.set('BitsPerComponent', 8);
  if (mask !== undefined) stream.dict.set('Mask', mask);
  // This has to come after the stream is made. Otherwise the samples would stay in the program and
  // be executed as code.
  if (ps.isSilent) return;
  if (!stream.dict.has('Filter')) ps.allocate(4 * picture.width * picture.height);
  it.flushText();
  // The PDF interpreter expects pictures in the unit square.
  const { width, height, matrix } = picture;
  // The right matrix maps the unit square to pixels and flips it, so (0, 1) becomes pixel (0, 0),
  // the start of the first row. The inverse then leads from pixels to user space.
  const square = multiplyMatrix(invertMatrix(matrix), [width, 0, 0, -height, 0, height]);
  // Old programs draw letters as pictures, which are worth caching.
  const key = ps.glyph?.key && `${ps.glyph.key}|${width}|${height}|${stream.raw.length}`;
  yield* drawImage(ps.painting(gs.elsewhere(multiplyMatrix(gs.ctm, square))), stream, { key });
}

/** Draws a 1-bit picture in a spot ink as a stencil on white, so that it stays on the plate of its ink. */
function* inkImage(ps: PostScriptInterpreter, picture: Picture): Work {
  const { gs, it } = ps;
  const { fill } = gs;
  const { width, height, matrix, decode } = picture;
  // Shrinks the pixel grid to a single pixel, so that the paper covers the same area as the whole
  // picture.
  const dot = multiplyMatrix(scaleMatrix(1 / width, 1 / height), matrix);
  // The single sample is 0, which a stencil without a decode array paints.
  const paper = { width: 1, height: 1, bits: 1, matrix: dot, sources: [new PsString(new Uint8Array(1))] };
  // Text that is still pending has to be written before the group begins, or it would end up
  // inside it.
  it.flushText();
  it.out.beginGroup(gs.wraps);
  gs.fill = { space: deviceColorSpace(it.doc, 'gray'), comps: [1], pattern: null };
  yield* draw(ps, paper);
  gs.fill = { ...fill, comps: [1] };
  // In a spot ink, a sample of 1 normally means full ink, so the stencil has to paint the ones,
  // which takes [1, 0]. A picture that is inverted already needs [0, 1].
  yield* draw(ps, { ...picture, space: undefined, decode: decode?.[0] ? [0, 1] : [1, 0] });
  gs.fill = fill;
  it.out.endGroup();
}

/** Reads the properties of a picture from its dictionary. */
function pictureOf(dict: PsDict, space?: PdfValue): Picture {
  // Missing or non-numeric entries get the fallback. For the width and height that is 0, which
  // streamOf then rejects.
  const number = (key: string, missing = 0) => {
    const value = dict.get(key);
    return typeof value === 'number' ? Math.trunc(value) : missing;
  };
  const source = dict.get('DataSource') ?? null;
  // The flag is needed because a single source can be a procedure, which is an array as well.
  const isApart = dict.get('MultipleDataSources') === true && source instanceof PsArray;
  return {
    width: number('Width'),
    height: number('Height'),
    bits: number('BitsPerComponent', space === undefined ? 1 : 8),
    matrix: readMatrix(dict.get('ImageMatrix')),
    sources: isApart ? source.list() : [source],
    space,
    decode: numbersIn(dict.get('Decode')),
    interpolate: dict.get('Interpolate') === true,
  };
}

const currentSpace = ({ gs }: PostScriptInterpreter): PdfValue => gs.spaceValue ?? PdfName.get('DeviceGray');

/** Draws a picture with a mask. Ignores masks that are interleaved with the samples. */
function maskedImage(ps: PostScriptInterpreter, dict: PsDict): Work {
  const [data, shape] = [dict.get('DataDict'), dict.get('MaskDict')];
  if (!(data instanceof PsDict && shape instanceof PsDict)) throw new PsError('typecheck', 'image');
  const picture = pictureOf(data, currentSpace(ps));
  const mask = pictureOf(shape);
  const isApart = dict.get('InterleaveType') === 3 || shape.get('DataSource') !== undefined;
  // The mask is read while the arguments are evaluated, whereas draw is a generator that reads the
  // picture once it runs. So the data of the mask is consumed first.
  return draw(ps, picture, isApart ? streamOf(ps, mask) : undefined);
}

function image(ps: PostScriptInterpreter): Work {
  const top = ps.pop();
  // Without a dictionary, the operand on top is the data source, and the picture is gray whatever
  // the current color space is.
  if (!(top instanceof PsDict)) return draw(ps, { ...operands(ps, top), space: PdfName.get('DeviceGray') });
  const type = top.get('ImageType');
  if (type === 3) return maskedImage(ps, top);
  const picture = pictureOf(top, currentSpace(ps));
  const { space } = ps.gs.fill;
  const isInk = space.kind === 'separation' && !!space.toSpot?.([1]);
  if (isInk && picture.bits === 1 && type !== 4 && !ps.isSilent) return inkImage(ps, picture);
  // One value per component names a single color, so each is doubled into a range: [5, 9, 0]
  // becomes [5, 5, 9, 9, 0, 0]. Other lengths are passed on as ranges, and an empty list means no
  // mask.
  const left = type === 4 ? numbersIn(top.get('MaskColor')) : [];
  const { n } = ps.gs.fill.space;
  return draw(
    ps,
    picture,
    left.length ? (left.length === n ? left.flatMap(each => [each, each]) : left) : undefined,
  );
}

/** Pops the width, height, bits and matrix of a picture, which are below its data sources on the stack. */
function operands(ps: PostScriptInterpreter, ...sources: PsObject[]): Picture {
  const matrix = readMatrix(ps.pop());
  const [bits, height, width] = [ps.int(), ps.int(), ps.int()];
  return { width, height, bits, matrix, sources };
}

function imageMask(ps: PostScriptInterpreter): Work {
  const top = ps.pop();
  // No color space is passed, which is what makes the picture a stencil.
  if (top instanceof PsDict) return draw(ps, pictureOf(top));
  const matrix = readMatrix(ps.pop());
  const [polarity, height, width] = [ps.bool(), ps.int(), ps.int()];
  // With a polarity of true, samples of 1 are painted, and with false, samples of 0.
  return draw(ps, { width, height, bits: 1, matrix, sources: [top], decode: polarity ? [1, 0] : [0, 1] });
}

function colorImage(ps: PostScriptInterpreter): Work {
  const components = ps.int();
  // Separate sources are popped from the last component to the first, so they are reversed to
  // match the order of the components.
  const sources = ps.bool() ? Array.from({ length: components }, () => ps.pop()).reverse() : [ps.pop()];
  return draw(ps, { ...operands(ps, ...sources), space: PdfName.get(DEVICES[components] ?? 'DeviceGray') });
}

export const IMAGE_OPERATORS: PsOperators = { image, imagemask: imageMask, colorimage: colorImage };
