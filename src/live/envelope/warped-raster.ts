import { getOrMake } from '../../base/get-or-make';
import type { RasterImage } from '../../base/raster-image';
import type { DocumentView } from '../../core/document/document-view';
import { signedArea } from '../../core/geometry/curves';
import { applyMatrix, matrixScaleFactor } from '../../core/geometry/matrix';
import type { Matrix, Rect } from '../../core/geometry/types';
import { type DecodedImage, decodedImage } from '../../core/render/decoded-images';
import { tracedPath } from '../../core/render/trace-path';
import { rasterToCanvas } from '../../engines/mesh/mesh-picture';
import { textureOf } from './image-texture';
import { fillTexturedTriangle, type TexturedCorner } from './textured-triangle';
import { type WarpedImageNode, warpedImageBounds } from './warped-image';

/** The pixels of a distorted image and the rectangle that they cover in the document. */
export interface WarpedPicture {
  image: RasterImage;
  rect: Rect;
}

/**
 * Renders a distorted image. `matrix` converts document coordinates to pixels. The pixels extend beyond the
 * border, so the caller has to clip them. Returns null if the image isn't available.
 */
export function paintWarpedImage(
  doc: DocumentView,
  node: WarpedImageNode,
  matrix: Readonly<Matrix>,
  width: number,
  height: number,
): RasterImage | null {
  const image = decodedImage(doc, node.asset);
  if (!image) return null;
  const { nu, nv, grid } = node;
  const scale = Math.sqrt(outlineArea(node) / naturalSize(image, node)) * matrixScaleFactor(matrix);
  const texture = textureOf(image, node, scale);
  if (!texture) return null;

  const pointAt = (i: number, j: number) => {
    const k = 2 * (j * (nu + 1) + i);
    return { x: grid[k], y: grid[k + 1] };
  };
  /**
   * An extra ring of cells around the grid covers the area between its straight edges and the curved border.
   */
  const cornerAt = (i: number, j: number): TexturedCorner => {
    const [column, line] = [Math.min(nu, Math.max(0, i)), Math.min(nv, Math.max(0, j))];
    const at = pointAt(column, line);
    const inner = pointAt(column + (column - i), line + (line - j));
    const { x, y } = applyMatrix(matrix, 2 * at.x - inner.x, 2 * at.y - inner.y);
    return [x, y, (column / nu) * texture.width, (line / nv) * texture.height];
  };
  const rows = Array.from({ length: nv + 3 }, (_, j) =>
    Array.from({ length: nu + 3 }, (_, i) => cornerAt(i - 1, j - 1)),
  );
  const data = new Uint8ClampedArray(4 * width * height);
  const target = { width, height, pixels: new Uint32Array(data.buffer) };
  for (const inner of [false, true])
    for (let j = 0; j < nv + 2; j++)
      for (let i = 0; i < nu + 2; i++) {
        if (inner !== (i > 0 && i <= nu && j > 0 && j <= nv)) continue;
        const [a, b, c, d] = [rows[j][i], rows[j][i + 1], rows[j + 1][i + 1], rows[j + 1][i]];
        fillTexturedTriangle(target, texture, node.antialias, a, b, c);
        fillTexturedTriangle(target, texture, node.antialias, a, c, d);
      }
  return { width, height, data };
}

/**
 * Renders a distorted image for files, at about its original resolution: one to four pixels for each point,
 * and no side longer than 4096 pixels. Returns null if the image isn't available.
 */
export function rasterizeWarpedImage(doc: DocumentView, node: WarpedImageNode): WarpedPicture | null {
  const image = decodedImage(doc, node.asset);
  const rect = warpedImageBounds(node);
  if (!image || !rect || !(rect.w > 0 && rect.h > 0)) return null;
  const area = outlineArea(node) || rect.w * rect.h;
  const density = Math.min(4, Math.max(1, Math.sqrt(naturalSize(image, node) / area)));
  const scale = Math.min(density, 4096 / Math.max(rect.w, rect.h));
  const [width, height] = [Math.max(1, Math.ceil(rect.w * scale)), Math.max(1, Math.ceil(rect.h * scale))];
  const [sx, sy] = [width / rect.w, height / rect.h];
  const matrix: Matrix = [sx, 0, 0, sy, -rect.x * sx, -rect.y * sy];
  const painted = paintWarpedImage(doc, node, matrix, width, height);
  const picture = painted && node.preserve === 'transparency' ? cutOut(painted, node, matrix) : painted;
  return picture && { image: picture, rect };
}

/** Makes all pixels outside the border transparent. */
function cutOut(image: RasterImage, { outline }: WarpedImageNode, matrix: Matrix): RasterImage | null {
  const { width, height } = image;
  const picture = rasterToCanvas(image);
  const canvas = picture && document.createElement('canvas');
  if (!canvas) return null;
  Object.assign(canvas, { width, height });
  const context = canvas.getContext('2d');
  if (!context) return null;
  context.setTransform(...matrix);
  context.clip(tracedPath([{ anchors: outline, closed: true }]));
  context.resetTransform();
  context.drawImage(picture, 0, 0);
  return context.getImageData(0, 0, width, height);
}

function naturalSize({ width, height }: DecodedImage, node: WarpedImageNode): number {
  return (width || node.width) * (height || node.height) || 1;
}

const areas = new WeakMap<WarpedImageNode, number>();

function outlineArea(node: WarpedImageNode): number {
  return getOrMake(areas, node, () => Math.abs(signedArea(node.outline)));
}
