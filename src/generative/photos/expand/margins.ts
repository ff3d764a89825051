import { UserError } from '../../../base/user-error';
import { geometricBounds } from '../../../core/bounds/node-bounds';
import { pointInRect, rectCenter, rectCorners } from '../../../core/bounds/rects';
import type { DocumentView } from '../../../core/document/document-view';
import type { ImageNode, Sides } from '../../../core/document/node';
import { applyMatrix, IDENTITY_MATRIX, invertMatrix } from '../../../core/geometry/matrix';
import type { Rect } from '../../../core/geometry/types';

export interface PixelSize {
  width: number;
  height: number;
}

/** The same margins in pixels and in the units of the image node. */
export interface Margins {
  pixels: Sides;
  local: Sides;
}

/** Rounds margins to whole pixels. Returns null if all of them are zero. */
export function expandMarginsToPixels(
  { width, height }: ImageNode,
  size: PixelSize,
  margins: Sides,
): Margins | null {
  const [rx, ry] = [size.width / width, size.height / height];
  const whole = (length: number, ratio: number) => Math.max(0, Math.round(length * ratio) || 0);
  const pixels = {
    left: whole(margins.left, rx),
    right: whole(margins.right, rx),
    top: whole(margins.top, ry),
    bottom: whole(margins.bottom, ry),
  };
  if (!pixels.left && !pixels.right && !pixels.top && !pixels.bottom) return null;
  const local = {
    left: pixels.left / rx,
    right: pixels.right / rx,
    top: pixels.top / ry,
    bottom: pixels.bottom / ry,
  };
  return { pixels, local };
}

/** Returns the margins with which an image covers an area of the page, or null if it already does. */
export function marginsForRect(image: ImageNode, size: PixelSize, area: Rect): Margins | null {
  const toImage = invertMatrix(image.transform ?? IDENTITY_MATRIX);
  const corners = rectCorners(area).map(({ x, y }) => applyMatrix(toImage, x, y));
  const [xs, ys] = [corners.map(({ x }) => x), corners.map(({ y }) => y)];
  return expandMarginsToPixels(image, size, {
    left: -Math.min(0, ...xs),
    top: -Math.min(0, ...ys),
    right: Math.max(image.width, ...xs) - image.width,
    bottom: Math.max(image.height, ...ys) - image.height,
  });
}

/** The maximum distance between an image and an artboard edge that it counts as touching, in points. */
const REACH = 0.5;

/** Returns the area of an image after extending it into the bleed at all artboard edges that it touches. */
export function bleedRect(doc: DocumentView, image: ImageNode): Rect {
  const { artboards, bleed } = doc.root;
  const b = geometricBounds(doc, image)!;
  const center = rectCenter(b);
  const board = artboards.find(each => pointInRect(center, each)) ?? artboards[0];
  if (!board) throw new UserError('The document has no artboard.');
  const { left = 0, top = 0, right = 0, bottom = 0 } = bleed ?? {};
  if (!left && !top && !right && !bottom)
    throw new UserError('The document has no bleed. Set one in File > Document Setup, then try again.');
  const [x1, y1, boardX1, boardY1] = [b.x + b.w, b.y + b.h, board.x + board.w, board.y + board.h];
  const from = {
    x: b.x <= board.x + REACH ? Math.min(b.x, board.x - left) : b.x,
    y: b.y <= board.y + REACH ? Math.min(b.y, board.y - top) : b.y,
  };
  const to = {
    x: x1 >= boardX1 - REACH ? Math.max(x1, boardX1 + right) : x1,
    y: y1 >= boardY1 - REACH ? Math.max(y1, boardY1 + bottom) : y1,
  };
  const grown = [b.x - from.x, b.y - from.y, to.x - x1, to.y - y1];
  if (grown.every(way => way < 1e-6))
    throw new UserError(
      'The image does not reach an artboard edge (or already covers the bleed), so there is no bleed to fill.',
    );
  return { ...from, w: to.x - from.x, h: to.y - from.y };
}
