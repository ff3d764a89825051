import type { DocumentView } from '../../../core/document/document-view';
import type { Asset } from '../../../core/document/node';
import { type DecodedImage, decodedImage } from '../../../core/render/decoded-images';

/** How many rows are read at a time, since reading a whole photo would double its memory. */
const ROWS = 512;

const known = new WeakMap<Asset, boolean>();

/** Whether all pixels of a picture are opaque; false if it isn't decoded yet. */
export function isSolidPicture(doc: DocumentView, assetId: string): boolean {
  const asset = doc.assets.get(assetId);
  if (!asset) return false;
  // JPEG images have no transparency.
  if (/^image\/jpe?g/i.test(asset.mime ?? '') || /^data:image\/jpe?g/i.test(asset.data)) return true;
  const image = known.has(asset) ? null : decodedImage(doc, assetId);
  if (image) known.set(asset, isSolid(image));
  return known.get(asset) ?? false;
}

function isSolid(image: DecodedImage): boolean {
  return everyPart(image, data => {
    for (let i = 3; i < data.length; i += 4) if (data[i] < 255) return false;
    return true;
  });
}

/**
 * Whether a picture has at most two colors, like bar codes and scanned text. It has to keep its full
 * resolution: with fewer pixels, sharp edges become gray, which presses print as dots.
 */
export function isLineArt(image: DecodedImage | null): boolean {
  const colors = new Set<number>();
  return (
    !!image &&
    everyPart(image, data => {
      let last: number | undefined;
      for (const color of new Uint32Array(data.buffer)) {
        if (color === last) continue;
        last = color;
        if (colors.add(color).size > 2) return false;
      }
      return true;
    })
  );
}

function everyPart(image: DecodedImage, test: (data: Uint8ClampedArray) => boolean): boolean {
  const { width, height } = image;
  if (!width || !height) return false;
  const canvas = Object.assign(document.createElement('canvas'), { width, height: Math.min(ROWS, height) });
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  for (let top = 0; top < height; top += ROWS) {
    const rows = Math.min(ROWS, height - top);
    context.clearRect(0, 0, width, ROWS);
    context.drawImage(image, 0, -top);
    if (!test(context.getImageData(0, 0, width, rows).data)) return false;
  }
  return true;
}
