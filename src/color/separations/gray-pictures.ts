import type { DocumentView } from '../../core/document/document-view';
import type { Asset, Node } from '../../core/document/node';
import { type DecodedImage, decodedImage, keepBitmap } from '../../core/render/decoded-images';
import { blackForGray } from '../../engines/color/icc/black-for-gray';
import { colorConverter } from '../../engines/paint/color';

const known = new WeakMap<Asset, boolean>();

/**
 * Whether a node is a grayscale image, which is printed with black ink only. Returns null while the image is
 * still being decoded.
 */
export function isGrayPicture(doc: DocumentView, node: Node): boolean | null {
  return node.type === 'image' ? isGrayAsset(doc, node.asset) : false;
}

function isGrayAsset(doc: DocumentView, id: string): boolean | null {
  const asset = doc.assets.get(id);
  if (!asset) return false;
  let isGray = known.get(asset);
  if (isGray === undefined) {
    const image = decodedImage(doc, id);
    if (!image) return null;
    known.set(asset, (isGray = !hasColor(image)));
  }
  return isGray;
}

/**
 * The images of a document on the black plate. Grayscale images are converted to the amount of ink that
 * matches their shades.
 */
export class PicturesInBlack extends Map<string, Asset> {
  private readonly doc: DocumentView;

  constructor(doc: DocumentView) {
    super(doc.assets);
    this.doc = doc;
  }

  override get(id: string): Asset | undefined {
    const asset = super.get(id);
    const image = asset && isGrayAsset(this.doc, id) && decodedImage(this.doc, id);
    return image ? inBlack(asset, image) : asset;
  }
}

const printed = new WeakMap<Asset, { key: string; asset: Asset }>();

function inBlack(asset: Asset, image: DecodedImage): Asset {
  const levels = blackForGray(colorConverter.toRgb);
  const key = String(levels);
  const known = printed.get(asset);
  if (known?.key === key) return known.asset;
  const copy = { ...asset };
  keepBitmap(copy, withLevels(image, levels), { soon: true });
  printed.set(asset, { key, asset: copy });
  return copy;
}

function withLevels(image: DecodedImage, levels: Uint8Array): ImageBitmap {
  const { width, height } = image;
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.drawImage(image, 0, 0);
  for (let y = 0; y < height; y += STRIP) {
    const pixels = context.getImageData(0, y, width, Math.min(STRIP, height - y));
    const { data } = pixels;
    for (let i = 0; i < data.length; i += 4) data[i] = data[i + 1] = data[i + 2] = levels[data[i]];
    context.putImageData(pixels, 0, y);
  }
  return canvas.transferToImageBitmap();
}

/** The height of the strips that are checked. Most images show their colors in the first one. */
const STRIP = 256;

function hasColor(image: HTMLImageElement | ImageBitmap): boolean {
  const { width, height } = image;
  if (!width || !height) return true;
  const context = new OffscreenCanvas(width, Math.min(STRIP, height)).getContext('2d', {
    willReadFrequently: true,
  })!;
  for (let y = 0; y < height; y += STRIP) {
    context.clearRect(0, 0, width, STRIP);
    context.drawImage(image, 0, -y);
    const { data } = context.getImageData(0, 0, width, Math.min(STRIP, height - y));
    for (let i = 0; i < data.length; i += 4)
      if (data[i + 3] && (data[i] !== data[i + 1] || data[i] !== data[i + 2])) return true;
  }
  return false;
}
