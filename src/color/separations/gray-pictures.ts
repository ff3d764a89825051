import type { DocumentView } from '../../core/document/document-view';
import type { Asset, ImageNode, Node } from '../../core/document/node';
import { decodedImage } from '../../core/render/decoded-images';

const known = new WeakMap<Asset, boolean>();

/**
 * Whether a node is a placed picture without any color, which is printed in black ink alone. Null while nobody can tell,
 * since the picture is still being decoded.
 */
export function isGrayPicture(doc: DocumentView, node: Node): boolean | null {
  if (node.type !== 'image') return false;
  const { asset: id } = node as ImageNode;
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

/** Looked at in strips, since most pictures show their colors in the first one. */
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
