import { blobToDataUrl } from '../../base/image-bytes';
import type { DocumentView } from '../../core/document/document-view';
import type { Asset, Node } from '../../core/document/node';
import { matrixScaleFactor } from '../../core/geometry/matrix';
import { decodedImage, imagesArrived, imagesMissedBy } from '../../core/render/decoded-images';
import { newLayer } from '../../core/render/offscreen-layers';
import { encodeCanvas } from '../../raster/raster-export';

/** Sufficient for print. */
const PPI = 300;

/**
 * Returns a view of a document in which images have no more pixels than print needs at the size of these
 * nodes.
 */
export async function withSmallerPictures(doc: DocumentView, nodes: readonly Node[]): Promise<DocumentView> {
  const shares = new Map<string, number>();
  for (const node of nodes) {
    if (node.type !== 'image') continue;
    const pixelsPerUnit = (matrixScaleFactor(node.transform) * PPI) / 72;
    const width = decodedImage(doc, node.asset)?.width ?? node.width;
    const share = (node.width * pixelsPerUnit) / width;
    shares.set(node.asset, Math.max(share, shares.get(node.asset) ?? 0));
  }
  const assets = new Map(doc.assets);
  for (const [id, share] of shares) {
    const asset = share < 0.9 && doc.assets.get(id);
    const smaller = asset && (await reduced(doc, id, asset, share));
    if (smaller) assets.set(id, smaller);
  }
  return Object.create(doc, { assets: { value: assets } }) as DocumentView;
}

async function reduced(doc: DocumentView, id: string, asset: Asset, share: number): Promise<Asset | null> {
  await imagesArrived(imagesMissedBy(() => decodedImage(doc, id)));
  const image = decodedImage(doc, id);
  if (!image) return null;
  const [width, height] = [image.width, image.height].map(side => Math.max(1, Math.round(side * share)));
  const { canvas, context } = newLayer(width, height);
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, width, height);
  const mime = /^data:image\/jpe?g/i.test(asset.data) ? 'image/jpeg' : 'image/png';
  const data = await blobToDataUrl(await encodeCanvas(canvas, mime, 0.9));
  canvas.width = canvas.height = 0;
  return data.length < asset.data.length ? { ...asset, mime, data } : null;
}
