import { getOrMake } from '../../base/get-or-make';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Matrix, Rect } from '../../core/geometry/types';
import { contextMatrix, devicePixelRect } from '../../core/render/device-rect';
import type { DrawOptions } from '../../core/render/draw-options';
import { tracedPath } from '../../core/render/trace-path';
import { isWarpedImage, type WarpedImageNode, warpedImageBounds } from './warped-image';
import { paintWarpedImage } from './warped-raster';

/** The last rendering of an image at one scale. */
interface DrawnPicture {
  matrix: Matrix;
  /** The covered rectangle, in pixels of the target canvas. */
  rect: Rect;
  canvas: HTMLCanvasElement;
}

/** The renderings of images. Weak, so that they are freed when the document is closed. */
const drawn = new WeakMap<WarpedImageNode, DrawnPicture>();
/** The recently drawn images, from oldest to newest. */
let latest: WeakRef<WarpedImageNode>[] = [];
/** The maximum total number of pixels of all renderings. */
const MOST_PIXELS = 16_000_000;

const borders = new WeakMap<WarpedImageNode, Path2D>();

/** Draws a distorted image, or its border in outline view. Draws nothing until the image is decoded. */
export function drawWarpedImage(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  options: DrawOptions,
): void {
  if (!isWarpedImage(node)) return;
  const border = borderOf(node);
  if (options.outline && !options.imagesInOutline) {
    context.strokeStyle = options.outlineColor ?? '#000';
    context.lineWidth = options.hairline ?? 1;
    context.setLineDash([]);
    context.stroke(border);
    return;
  }
  const bounds = warpedImageBounds(node);
  const rect = bounds && devicePixelRect(context, bounds, 0);
  const picture = rect && pictureOf(doc, node, contextMatrix(context), rect);
  if (!picture) return;
  context.save();
  context.globalAlpha *= 1 - Math.min(100, options.dimImages ?? 0) / 100;
  context.clip(border);
  context.resetTransform();
  context.drawImage(picture.canvas, picture.rect.x, picture.rect.y);
  context.restore();
}

function borderOf(node: WarpedImageNode): Path2D {
  return getOrMake(borders, node, () => tracedPath([{ anchors: node.outline, closed: true }]));
}

/**
 * Returns the pixels of an image for a rectangle of the canvas. While the view is scrolled, it reuses the
 * last rendering, moved by whole pixels. The error of up to half a pixel is invisible, because the border is
 * clipped exactly.
 */
function pictureOf(
  doc: DocumentView,
  node: WarpedImageNode,
  matrix: Matrix,
  rect: Rect,
): DrawnPicture | null {
  const known = drawn.get(node);
  if (known && [0, 1, 2, 3].every(k => known.matrix[k] === matrix[k])) {
    const x = known.rect.x + Math.round(matrix[4] - known.matrix[4]);
    const y = known.rect.y + Math.round(matrix[5] - known.matrix[5]);
    const { w, h } = known.rect;
    if (rect.x >= x && rect.y >= y && rect.x + rect.w <= x + w && rect.y + rect.h <= y + h)
      return { ...known, rect: { x, y, w, h } };
  }
  const [a, b, c, d, e, f] = matrix;
  const image = paintWarpedImage(doc, node, [a, b, c, d, e - rect.x, f - rect.y], rect.w, rect.h);
  if (!image) return null;
  const canvas = known?.canvas ?? makeRoom(rect.w * rect.h);
  canvas.width = rect.w;
  canvas.height = rect.h;
  canvas.getContext('2d')?.putImageData(new ImageData(image.data, rect.w, rect.h), 0, 0);
  const picture = { matrix, rect, canvas };
  drawn.set(node, picture);
  latest = [...latest.filter(each => each.deref() !== node), new WeakRef(node)];
  return picture;
}

/** Drops the oldest renderings if there are too many pixels, and returns a canvas to draw on. */
function makeRoom(pixels: number): HTMLCanvasElement {
  let canvas: HTMLCanvasElement | undefined;
  let total = pixels;
  // Start with the newest, so that the oldest ones exceed the limit.
  latest = latest.toReversed().filter(each => {
    const node = each.deref();
    const oldest = node && drawn.get(node)?.canvas;
    if (!oldest) return false;
    total += oldest.width * oldest.height;
    if (total <= MOST_PIXELS) return true;
    drawn.delete(node);
    if (canvas) canvas.width = canvas.height = 0;
    canvas = oldest;
    return false;
  });
  latest.reverse();
  return canvas ?? document.createElement('canvas');
}
