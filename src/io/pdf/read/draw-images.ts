import type { PackedImage } from '../../../base/encode-png';
import { createImage, createPath } from '../../../core/document/create-node';
import { newId } from '../../../core/document/ids';
import type { ImageNode, Node, OpacityMask } from '../../../core/document/node';
import { makeAnchor } from '../../../core/geometry/curves';
import { applyMatrix, identityMatrix, multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import { parseColorSpace } from '../../../engines/pdf/objects/color-spaces';
import { type DecodedImage, decodeImage, pixelColor } from '../../../engines/pdf/objects/decode-image';
import { decodeAhead } from '../../../engines/pdf/objects/image-codecs';
import type { GrayImage } from '../../../engines/pdf/objects/image-masks';
import type { PdfStream } from '../../../engines/pdf/objects/values';
import type { PdfContentInterpreter } from './content-interpreter';
import type { ContentRun, Work } from './operators';
import { paintOf } from './paint-styles';

/** A decoded picture that still has to be packed as an asset. */
export interface CollectedImage {
  id: string;
  img: DecodedImage;
}

/** A picture that is ready to be placed. */
export interface PlacedImage {
  width: number;
  height: number;
  id: string;
  /** A picture whose brightness is the opacity. */
  mask: { id: string; width: number; height: number } | null;
  /** The name of a box that replaces the picture if it can't be shown. */
  label?: string;
  /** Set for a stencil of a single pixel: whether that pixel is painted. */
  isSolid?: boolean;
}

export interface ImageSource {
  /** The cache key. Absent if the picture can't be cached. */
  key?: string;
  hidden?: boolean;
}

/** Draws a picture, or paints the current color through a stencil. */
export function* drawImage(
  run: ContentRun,
  stream: PdfStream,
  { key, hidden = false }: ImageSource = {},
): Work {
  const { it, gs } = run;
  const isStencil = stream.dict.get('ImageMask') === true;
  const { fill, forceWhite } = gs;
  const comps = fill.comps.length ? fill.comps : fill.space.initial;
  // Pixels can't contain patterns and spot inks. These fill a rectangle that has the stencil as its mask.
  const isMask = isStencil && !forceWhite && !!(fill.pattern || fill.space.toSpot?.(comps));
  const fillRGB = isMask || forceWhite ? [1, 1, 1] : pixelColor(fill.space, comps);
  if (isStencil && fill.space.none && !fill.pattern) return;
  const cacheKey = key && `${key}|${isStencil ? fillRGB : forceWhite}`;
  let placed = cacheKey ? it.imageCache.get(cacheKey) : undefined;
  if (!placed) {
    const image = yield* decode(run, stream, fillRGB);
    if (!image) {
      it.warn('An image could not be decoded.');
      return;
    }
    placed =
      image === 'damaged' ? GRAY_BOX : imageAsset(it, forceWhite && !isStencil ? whitePicture(image) : image);
    if (!isStencil && !forceWhite && isShaded(run, stream, image)) it.grayPictures.add(placed.id);
    if (cacheKey) it.imageCache.set(cacheKey, placed);
  }
  const node = placeImage(run, placed, { hidden, isMask });
  if (node) it.emit(node, gs);
}

/** Whether a picture has shades of gray or black ink only. Pictures in pure black and white don't count. */
function isShaded(
  { it, resources }: ContentRun,
  { dict }: PdfStream,
  image: DecodedImage | 'damaged',
): boolean {
  if (image !== 'damaged' && image.kind === 'rgba' && image.isBlack) return true;
  const given = dict.get('ColorSpace', 'CS');
  if (!given || dict.num('BitsPerComponent', dict.num('BPC', 8)) === 1) return false;
  const { kind, names } = parseColorSpace(it.doc, given, resources);
  return kind === 'gray' || (kind === 'separation' && names?.[0] === 'Black');
}

/** Decodes a picture. Slow codecs run in a worker. */
function* decode(
  { it, resources }: ContentRun,
  stream: PdfStream,
  fillRGB: readonly number[],
): Work<DecodedImage | 'damaged' | null> {
  let isDeferred = false;
  try {
    let image = decodeImage(it.doc, stream, resources, { fillRGB });
    if (image?.kind === 'deferred') {
      isDeferred = true;
      yield decodeAhead(image.streams);
      image = decodeImage(it.doc, stream, resources, { fillRGB });
    }
    return image?.kind === 'deferred' ? null : image;
  } catch {
    if (!isDeferred || stream.dict.get('ImageMask') === true) return null;
    it.warn('Some images could not be decoded and were replaced by gray boxes.');
    return 'damaged';
  }
}

/** Replaces a picture that is too damaged to show. */
const GRAY_BOX: PlacedImage = { width: 1, height: 1, id: '', mask: null, label: 'Image' };

/** Returns a picture with the same shape, but all white. */
function whitePicture(image: DecodedImage): DecodedImage {
  if (image.kind === 'jpeg') {
    const { width, height, alpha } = image;
    if (alpha) return { kind: 'packed', stencil: false, ...grayPicture(alpha) };
    return { ...WHITE_DOT, width, height, data: new Uint8Array(Math.ceil(width / 8) * height) };
  }
  if (image.kind === 'packed') return { ...image, palette: image.palette.map(() => WHITE) };
  if (image.kind === 'rgba') for (let i = 0; i < image.data.length; i += 4) image.data.fill(255, i, i + 3);
  return image;
}

const WHITE = [255, 255, 255] as const;
const WHITE_DOT = { kind: 'packed', stencil: false, bits: 1, palette: [WHITE, WHITE] } as const;

/** Stores a decoded picture for the assets of the document. */
function imageAsset(it: PdfContentInterpreter, image: DecodedImage): PlacedImage {
  const { width, height, kind } = image;
  if (kind === 'packed' && image.stencil && width * height === 1) {
    const isPainted = !!image.alpha![image.data[0] >> (8 - image.bits)];
    return { width, height, id: '', mask: null, isSolid: isPainted };
  }
  const id = newId('img');
  it.images.push({ id, img: image });
  const mask = kind === 'jpeg' && image.alpha ? maskAsset(it, image.alpha) : null;
  return { width, height, id, mask };
}

const GRAYS = Array.from({ length: 256 }, (_, i) => [i, i, i] as const);

/** Converts a mask to a grayscale picture. */
const grayPicture = ({ width, height, gray }: GrayImage): PackedImage => ({
  width,
  height,
  bits: 8,
  data: gray,
  palette: GRAYS,
});

function maskAsset(it: PdfContentInterpreter, mask: GrayImage): PlacedImage['mask'] {
  const id = newId('img');
  it.images.push({ id, img: { kind: 'packed', stencil: false, ...grayPicture(mask) } });
  return { id, width: mask.width, height: mask.height };
}

/** Maps pixels to document points. In PDF, a picture fills the unit square, with its first row at the top. */
const pixelMatrix = (ctm: Matrix, { width, height }: { width: number; height: number }): Matrix =>
  multiplyMatrix(ctm, [1 / width, 0, 0, -1 / height, 0, 1]);

const corners = (ctm: Matrix) =>
  [
    [0, 1],
    [1, 1],
    [1, 0],
    [0, 0],
  ].map(([x, y]) => {
    const at = applyMatrix(ctm, x, y);
    return makeAnchor(at.x, at.y);
  });

function placeImage(
  { it, gs }: ContentRun,
  image: PlacedImage,
  { hidden, isMask }: { hidden: boolean; isMask: boolean },
): Node | null {
  const { ctm, bm, ca } = gs;
  const { id, width, height, mask, label, isSolid } = image;
  if (label) {
    const style = { fill: solid('#c8c8c8'), stroke: solid('#808080'), strokeWidth: 0.5 };
    return createPath(corners(ctm), true, style, { name: label, hidden });
  }
  if (isSolid !== undefined || isMask) {
    const fill = isSolid === false ? null : paintOf(it, gs.fill, 1, gs);
    if (!fill) return null;
    const style = { fill, stroke: null, blendMode: bm, opacity: ca };
    const shape = createPath(corners(ctm), true, style, { hidden });
    return isSolid ? shape : { ...shape, opacityMask: pictureMask(id, image, ctm) };
  }
  return createImage(id, width, height, pixelMatrix(ctm, image), {
    blendMode: bm,
    hidden,
    ...(ca < 1 && { opacity: ca }),
    ...(mask && { opacityMask: pictureMask(mask.id, mask, ctm) }),
  });
}

const solid = (color: string) => ({ type: 'solid', color }) as const;

/** Returns an opacity mask with a picture that covers the whole object. */
function pictureMask(id: string, size: { width: number; height: number }, ctm: Matrix): OpacityMask {
  const node: ImageNode = createImage(id, size.width, size.height, pixelMatrix(ctm, size));
  return { art: { root: node.id, nodes: [node] }, transform: identityMatrix(), clip: true, invert: false };
}
