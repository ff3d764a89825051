import { createGroup, createImage, createPath } from '../../core/document/create-node';
import type { DocumentView } from '../../core/document/document-view';
import { newId, newVirtualId } from '../../core/document/ids';
import type { Asset, Node } from '../../core/document/node';
import type { Matrix } from '../../core/geometry/types';
import type { GeneratedArtwork } from '../../core/live/live-kinds';
import { awaitForArtwork } from '../../core/live/settled-artwork';
import { decodedImage, imagesMissedBy } from '../../core/render/decoded-images';
import { pngDataUrl } from '../../engines/mesh/mesh-picture';
import { NO_PAINT } from './distort-fills';
import { isWarpedImage, type WarpedImageNode } from './warped-image';
import { rasterizeWarpedImage } from './warped-raster';

/** Generates the border of a distorted image as a path for bounds and hit tests. It is never drawn. */
export function warpedImageOutline(doc: DocumentView, node: Node): GeneratedArtwork {
  if (!isWarpedImage(node)) return { items: [] };
  // Code that waits for the artwork also has to wait for the pixels.
  const { loading } = imagesMissedBy(() => decodedImage(doc, node.asset));
  if (loading.length) awaitForArtwork(Promise.all(loading), () => {});
  const fill = { type: 'solid' as const, color: '#808080' };
  return { items: [createPath(node.outline, true, { ...NO_PAINT, fill }, { id: newVirtualId(node.id) })] };
}

/** Generates the expanded image without opacity, effects and masks, which the group around it takes over. */
export function warpedImageArtwork(doc: DocumentView, node: Node): GeneratedArtwork {
  if (!isWarpedImage(node)) return { items: [] };
  const { root, nodes } = expandWarpedImage(doc, { ...node, ...PLAIN });
  return { items: [root], extra: new Map(nodes.map(each => [each.id, each])) };
}

const PLAIN: Partial<WarpedImageNode> = {
  opacity: 1,
  blendMode: 'normal',
  effects: [],
  opacityMask: undefined,
};

/**
 * Converts a distorted image to a plain one, clipped by its border. The distorted pixels become a new asset.
 * If they aren't available, the original image is only moved into place.
 */
export function expandWarpedImage(doc: DocumentView, node: WarpedImageNode): { root: Node; nodes: Node[] } {
  const { name, opacity, blendMode, effects, opacityMask, outline } = node;
  const look = { name, opacity, blendMode, effects, ...(opacityMask && { opacityMask }) };
  const picture = rasterizeWarpedImage(doc, node);
  const id = newVirtualId(node.id);
  let image = createImage(node.asset, node.width, node.height, placeOfGrid(node), { id });
  if (picture) {
    const { rect, image: pixels } = picture;
    const asset = newId('img');
    (doc.assets as Map<string, Asset>).set(asset, {
      data: pngDataUrl(pixels),
      mime: 'image/png',
      name: 'Envelope image',
    });
    const { width, height } = pixels;
    const place: Matrix = [rect.w / width, 0, 0, rect.h / height, rect.x, rect.y];
    image = createImage(asset, width, height, place, { id });
    if (node.preserve === 'transparency') return { root: { ...image, ...look }, nodes: [] };
  }
  const border = createPath(outline, true, NO_PAINT, { id: newVirtualId(node.id) });
  const root = createGroup([id, border.id], { id: newVirtualId(node.id), clip: true, ...look });
  return { root, nodes: [image, border] };
}

/** Returns the matrix that maps three corners of the image to those of the grid. */
function placeOfGrid({ grid, nu, nv, width, height }: WarpedImageNode): Matrix {
  const right = 2 * nu;
  const below = 2 * nv * (nu + 1);
  const [x, y] = grid;
  const matrix: Matrix = [
    (grid[right] - x) / width,
    (grid[right + 1] - y) / width,
    (grid[below] - x) / height,
    (grid[below + 1] - y) / height,
    x,
    y,
  ];
  return matrix.every(Number.isFinite) ? matrix : [1, 0, 0, 1, 0, 0];
}
