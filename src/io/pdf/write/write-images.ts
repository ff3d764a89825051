import { getOrMake } from '../../../base/get-or-make';
import {
  dataUrlToBytes,
  type JpegInfo,
  jpegInfo,
  jpegProfile,
  type PixelSize,
} from '../../../base/image-bytes';
import type { RasterImage } from '../../../base/raster-image';
import { transformRectBounds } from '../../../core/bounds/rects';
import type { ImageNode, Node } from '../../../core/document/node';
import { invertMatrix } from '../../../core/geometry/matrix';
import type { Rect } from '../../../core/geometry/types';
import {
  type DecodedImage,
  decodedImage,
  imagesArrived,
  imagesMissedBy,
} from '../../../core/render/decoded-images';
import { newLayer } from '../../../core/render/offscreen-layers';
import { encodeInkJpeg } from './encode-ink-jpeg';
import { type Look, type PaintContext, PLAIN_LOOK } from './paint-context';
import { matrixOps } from './path-operators';
import type { PdfFilePainter } from './pdf-file-painter';
import type { PdfImageOptions } from './pdf-writer-options';
import { isLineArt } from './solid-pictures';

const LONGEST_SIDE = 8192;
const JPEG_QUALITY = 0.85;
/** How many pixels colors extend beyond an edge. Viewers smooth over fewer. */
const SPREAD = 4;

/** Writes a placed image. */
export async function writeImage(
  painter: PdfFilePainter,
  context: PaintContext,
  node: ImageNode,
  { opacity, blendMode }: Look,
): Promise<void> {
  const part = context.clip && shownPart(node, context.clip);
  const size = downsampleSize(node, painter.options.images);
  const object = await painter.pictures.imageXObject(node.asset, size, part);
  if (object === null) return;
  const { x, y, w, h } = part ?? WHOLE;
  const frame = { x: x * node.width, y: y * node.height, w: w * node.width, h: h * node.height };
  const place = matrixOps(node.transform);
  painter.pictures.draw(context, object, { frame, place, opacity, blendMode, node });
}

/** A whole picture, in shares of its sides. */
const WHOLE: Rect = { x: 0, y: 0, w: 1, h: 1 };

/**
 * Returns the part of an image that a clip shows, in shares of its sides; undefined if that is nearly
 * everything.
 */
function shownPart({ width, height, transform }: ImageNode, clip: Rect): Rect | undefined {
  const [a, b, c, d] = transform;
  if (!(width > 1 && height > 1) || Math.abs(a * d - b * c) < 1e-12) return undefined;
  const seen = transformRectBounds(clip, invertMatrix(transform));
  const [left, top] = [Math.max(0, Math.floor(seen.x)), Math.max(0, Math.floor(seen.y))];
  const [right, bottom] = [
    Math.min(width, Math.ceil(seen.x + seen.w)),
    Math.min(height, Math.ceil(seen.y + seen.h)),
  ];
  const [w, h] = [(right - left) / width, (bottom - top) / height];
  return w > 0 && h > 0 && w * h < MOST_SHOWN ? { x: left / width, y: top / height, w, h } : undefined;
}

/** An image is cropped only if less than this share is visible, since it then has to be encoded again. */
const MOST_SHOWN = 0.9;

/** Returns the size to which an image is downsampled; null if its resolution isn't too high. */
export function downsampleSize(
  { width, height, transform: [a, b, c, d] }: Pick<ImageNode, 'width' | 'height' | 'transform'>,
  options: PdfImageOptions | undefined,
): PixelSize | null {
  if (!options || options.downsample === 'none' || !(width > 0 && height > 0)) return null;
  const ppi = Math.min(72 / (Math.hypot(a, b) || 1), 72 / (Math.hypot(c, d) || 1));
  if (!(ppi > options.above)) return null;
  const side = (length: number) => Math.max(1, Math.round((length * options.ppi) / ppi));
  return { width: side(width), height: side(height) };
}

const GRAY = '/ColorSpace /DeviceGray /BitsPerComponent 8 /Interpolate true';
const sizeEntries = (width: number, height: number): string =>
  `/Type /XObject /Subtype /Image /Width ${width} /Height ${height}`;

/** Where and how a picture is drawn. */
interface PicturePlace extends Look {
  frame: Rect;
  /** Operators that set the space of the frame. */
  place?: string;
  node?: Node;
}

/** Adds the pictures of a file, each only once. */
export class PdfPictures {
  private readonly painter: PdfFilePainter;
  private readonly assets = new Map<string, Promise<number | null>>();
  /** The objects of pictures with transparent pixels. */
  private readonly masked = new Set<number>();

  constructor(painter: PdfFilePainter) {
    this.painter = painter;
  }

  /**
   * Returns the object for an asset or a `part` of it, scaled to `size` if given; null if it can't be
   * decoded.
   */
  imageXObject(asset: string, size: PixelSize | null, part?: Rect): Promise<number | null> {
    const key = [asset, this.painter.colorKey, size?.width, size?.height, ...Object.values(part ?? {})].join(
      '|',
    );
    return getOrMake(this.assets, key, () => this.encodeImage(asset, size, part));
  }

  /** Draws the content of a canvas into a rectangle of the page. Clears the canvas. */
  async show(
    context: PaintContext,
    canvas: HTMLCanvasElement,
    frame: Rect,
    look: Look = PLAIN_LOOK,
  ): Promise<void> {
    const { width, height } = canvas;
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, width, height);
    // Frees the bitmap's memory at once.
    canvas.width = canvas.height = 0;
    if (!isSeen(data)) return;
    const object = await this.object({ width, height, data });
    this.draw(context, object, { frame, ...look });
  }

  /**
   * Draws the content of a canvas that has a single color, with the given inks and the opacity of the canvas.
   * Clears the canvas.
   */
  showTint(
    context: PaintContext,
    canvas: HTMLCanvasElement,
    values: readonly number[],
    frame: Rect,
    { opacity, blendMode }: Look = PLAIN_LOOK,
  ): void {
    const { w, colors } = this.painter;
    const { width, height } = canvas;
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, width, height);
    canvas.width = canvas.height = 0;
    if (!isSeen(data)) return;
    // Apply the opacity to the pixels. A separate opacity would need a form.
    const mask = this.grays({ width, height }, i => Math.round(data[4 * i + 3] * opacity));
    const inks = Uint8Array.from(values, value => Math.round(255 * value));
    const object = w.addStream(
      `/Type /XObject /Subtype /Image /Width 1 /Height 1 /ColorSpace ${colors.spaceRef}` +
        ` /BitsPerComponent 8 /SMask ${mask} 0 R`,
      inks,
    );
    this.draw(context, object, { frame, opacity: 1, blendMode });
  }

  /** Adds a picture with samples in a color space. It is opaque unless `mask` is given. */
  async ofInks({ width, height }: PixelSize, samples: Uint8Array, space: string, mask = ''): Promise<number> {
    const { w } = this.painter;
    const object = w.addStream(
      `${sizeEntries(width, height)} /ColorSpace ${space} /BitsPerComponent 8 /Interpolate true${mask}`,
      samples,
      { compress: true },
    );
    await w.pack(object);
    return object;
  }

  /** Adds a grayscale picture, with a value from 0 to 255 for each pixel. */
  grays({ width, height }: PixelSize, grayOf: (pixel: number) => number): number {
    const values = new Uint8Array(width * height);
    for (let i = 0; i < values.length; i++) values[i] = grayOf(i);
    return this.painter.w.addStream(`${sizeEntries(width, height)} ${GRAY}`, values, { compress: true });
  }

  /** Writes operators that draw a picture. */
  draw(context: PaintContext, object: number, { frame, place = '', node, ...look }: PicturePlace): void {
    const { painter } = this;
    const { x, y, w, h } = frame;
    if (this.masked.has(object) && look.opacity < 1) {
      // Some viewers ignore the opacity of a picture with transparent pixels, but not that of a form.
      const inner = painter.context(context);
      this.draw(inner, object, { frame, ...PLAIN_LOOK });
      const form = painter.form(inner, frame)!;
      context.ops.push(`q\n${place}`);
      painter.show(context, form, painter.extGState(look.opacity, 1, look.blendMode, node));
      context.ops.push('Q\n');
      return;
    }
    const { ops, res } = context;
    ops.push('q\n');
    painter.use(context, painter.extGState(look.opacity, 1, look.blendMode, node));
    ops.push(`${place}${matrixOps([w, 0, 0, -h, x, y + h])}/${res.name(res.xobject, 'Im', object)} Do\nQ\n`);
  }

  /**
   * Adds a picture and compresses it at once, to save memory. Images from a JPEG stay JPEG, which is the
   * smallest format for them. A placed image without color uses only black ink; in pictures of artwork, gray
   * has to match the colors around them.
   */
  async object(image: RasterImage, { isPlaced = false, wasJpeg = false } = {}): Promise<number> {
    const { w, colors, options } = this.painter;
    const { object, samples } = await this.add(image, isPlaced);
    const { compression = 'auto', quality = JPEG_QUALITY } = options.images ?? {};
    if (colors.shade || compression === 'zip' || !(wasJpeg || compression === 'jpeg')) {
      await w.pack(object);
      return object;
    }
    const jpeg = await (colors.isCmyk ? encodeInkJpeg : encodeJpeg)(image, samples, quality);
    // Flat areas are smaller without JPEG.
    if (!wasJpeg || !jpeg) await w.pack(object);
    if (jpeg && jpeg.length < w.sizeOf(object)) w.refill(object, jpeg, '/DCTDecode');
    return object;
  }

  private async add(
    { width, height, data }: RasterImage,
    isPlaced: boolean,
  ): Promise<{ object: number; samples: Uint8Array }> {
    const { w, colors } = this.painter;
    const size = sizeEntries(width, height);
    const alpha = new Uint8Array(width * height);
    let isOpaque = true;
    let pixels = data;
    for (let i = 0; i < alpha.length; i++) {
      alpha[i] = data[4 * i + 3];
      isOpaque &&= alpha[i] === 255;
    }
    let mask = '';
    if (!isOpaque) {
      mask = ` /SMask ${w.addStream(`${size} ${GRAY}`, alpha, { compress: true })} 0 R`;
      pixels = withColorsSpread(data, width, height);
    }
    const isBlack = isPlaced && colors.isCmyk && !colors.shade && !hasColor(data);
    const samples = isBlack
      ? Uint8Array.from(alpha, (_, i) => colors.blackForGray[pixels[4 * i]])
      : await colors.samples(pixels);
    // Viewers show this ink like that of a CMYK picture, but not like `DeviceGray`.
    const space = isBlack ? `${colors.separationSpace('Black', [0, 0, 0, 1])} 0 R` : colors.spaceRef;
    const object = w.addStream(
      `${size} /ColorSpace ${space} /BitsPerComponent 8 /Interpolate true${mask}`,
      samples,
      { compress: true },
    );
    if (mask) this.masked.add(object);
    return { object, samples };
  }

  private async encodeImage(assetId: string, size: PixelSize | null, part?: Rect): Promise<number | null> {
    const { w, warnings, options } = this.painter;
    const jpeg = originalJpeg(this.painter, assetId);
    const canPass = !part && jpeg?.isShownAlike;
    if (canPass && !size) return this.original(jpeg);
    const keepsSize = size && !jpeg && isLineArt(await this.find(assetId));
    const image = await this.decodeImageAsset(assetId, keepsSize ? null : size, part);
    if (!image) {
      warnings.add('Some images could not be decoded and were left out.');
      return null;
    }
    const object = await this.object(image, { isPlaced: true, wasJpeg: !!jpeg });
    const isSmaller =
      canPass && options.images?.compression !== 'zip' && jpeg.bytes.length < w.sizeOf(object);
    return isSmaller ? this.original(jpeg, object) : object;
  }

  /** Adds the original bytes of a JPEG, in place of `object` if given. */
  private original({ bytes, info, profile }: OriginalJpeg, object = this.painter.w.alloc()): number {
    const { w, colors } = this.painter;
    const { width, height, components, orientation } = info;
    const own = profile && `[/ICCBased ${colors.iccStream(profile, components)} 0 R]`;
    const space = own ?? (components === 1 ? '/DeviceGray' : colors.spaceRef);
    const isUpright = orientation === 1;
    const picture = isUpright ? object : w.alloc();
    w.setStream(
      picture,
      `/Type /XObject /Subtype /Image /Width ${width} /Height ${height} /ColorSpace ${space}` +
        ' /BitsPerComponent 8 /Interpolate true',
      bytes,
      { filter: '/DCTDecode' },
    );
    if (isUpright) return object;
    // A form is drawn like a picture, and can rotate its content.
    return w.setStream(
      object,
      `/Type /XObject /Subtype /Form /BBox [0 0 1 1] /Resources << /XObject << /Im ${picture} 0 R >> >>`,
      `${TURNS[orientation - 1]} cm /Im Do`,
    );
  }

  /** Returns the picture of an asset after it has loaded; null if it can't be decoded. */
  private async find(assetId: string): Promise<DecodedImage | null> {
    const find = () => decodedImage(this.painter.doc, assetId);
    await imagesArrived(imagesMissedBy(find));
    const image = find();
    return image?.width ? image : null;
  }

  private async decodeImageAsset(
    assetId: string,
    size: PixelSize | null,
    { x, y, w, h } = WHOLE,
  ): Promise<RasterImage | null> {
    const { options } = this.painter;
    const image = await this.find(assetId);
    if (!image) return null;
    const fit = Math.min(1, LONGEST_SIDE / Math.max(image.width, image.height));
    const whole = size ?? { width: image.width * fit, height: image.height * fit };
    const [width, height] = [whole.width * w, whole.height * h].map(side => Math.max(1, Math.round(side)));
    const { context, canvas } = newLayer(width, height, { willReadFrequently: true });
    context.imageSmoothingQuality = options.images?.downsample === 'average' ? 'medium' : 'high';
    context.drawImage(image, -(x / w) * width, -(y / h) * height, width / w, height / h);
    const { data } = context.getImageData(0, 0, width, height);
    canvas.width = canvas.height = 0;
    return { width, height, data };
  }
}

/** Matrices from the stored picture to the upright one, by its orientation. */
const TURNS = [
  '1 0 0 1 0 0',
  '-1 0 0 1 1 0',
  '-1 0 0 -1 1 1',
  '1 0 0 -1 0 1',
  '0 -1 -1 0 1 1',
  '0 -1 1 0 0 1',
  '0 1 1 0 0 0',
  '0 1 -1 0 1 0',
];

interface OriginalJpeg {
  bytes: Uint8Array<ArrayBuffer>;
  info: JpegInfo;
  profile: Uint8Array<ArrayBuffer> | null;
  /** Whether the file can include the original bytes, and viewers show them like the canvas. */
  isShownAlike: boolean;
}

function originalJpeg({ colors, options, doc }: PdfFilePainter, assetId: string): OriginalJpeg | null {
  const data = doc.assets.get(assetId)?.data;
  const bytes = data && /^data:image\/jpe?g[;,]/i.test(data) ? dataUrlToBytes(data)?.bytes : undefined;
  const info = bytes && jpegInfo(bytes);
  if (!bytes || !info) return null;
  const isRgb = !colors.isCmyk && !options.rgbTransform;
  const isShownAlike = !colors.shade && isRgb && [1, 3].includes(info.components);
  const profile = isShownAlike ? jpegProfile(bytes) : null;
  const kind = profile && new TextDecoder('latin1').decode(profile.subarray(16, 20));
  const isRight = kind === (info.components === 1 ? 'GRAY' : 'RGB ');
  return { bytes, info, profile: isRight ? profile : null, isShownAlike };
}

function hasColor(data: Uint8ClampedArray): boolean {
  for (let i = 0; i < data.length; i += 4)
    if (data[i + 3] && (data[i] !== data[i + 1] || data[i] !== data[i + 2])) return true;
  return false;
}

function isSeen(data: Uint8ClampedArray): boolean {
  for (let i = 3; i < data.length; i += 4) if (data[i]) return true;
  return false;
}

/**
 * Extends colors into the transparent pixels beside them. Viewers smooth colors and opacity separately, and
 * would otherwise blend black into the edges.
 */
function withColorsSpread(
  data: Uint8ClampedArray<ArrayBuffer>,
  width: number,
  height: number,
): Uint8ClampedArray<ArrayBuffer> {
  const spread = data.slice();
  const words = new Uint32Array(spread.buffer);
  const fill = (start: number, step: number, count: number) => {
    let last = 0;
    let reach = 0;
    for (let i = 0, at = start; i < count; i++, at += step) {
      if (spread[4 * at + 3]) {
        last = words[at];
        reach = SPREAD;
      } else if (reach-- > 0) words[at] = last;
    }
  };
  for (let row = 0; row < height; row++) {
    fill(row * width, 1, width);
    fill((row + 1) * width - 1, -1, width);
  }
  for (let column = 0; column < width; column++) {
    fill(column, width, height);
    fill((height - 1) * width + column, -width, height);
  }
  return spread;
}

/** Encodes RGB samples as a JPEG file; null if the browser can't. */
async function encodeJpeg(
  { width, height }: RasterImage,
  samples: Uint8Array,
  quality: number,
): Promise<Uint8Array<ArrayBuffer> | null> {
  const { canvas, context } = newLayer(width, height);
  const opaque = new Uint8ClampedArray(4 * width * height).fill(255);
  for (let from = 0, to = 0; from < samples.length; from += 3, to += 4) {
    opaque[to] = samples[from];
    opaque[to + 1] = samples[from + 1];
    opaque[to + 2] = samples[from + 2];
  }
  context.putImageData(new ImageData(opaque, width, height), 0, 0);
  const blob = await new Promise<Blob | null>(resolve => {
    canvas.toBlob(resolve, 'image/jpeg', quality);
  });
  canvas.width = canvas.height = 0;
  return blob?.type === 'image/jpeg' ? new Uint8Array(await blob.arrayBuffer()) : null;
}
