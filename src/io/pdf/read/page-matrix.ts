import { clamp } from '../../../base/numbers';
import { transformRectBounds } from '../../../core/bounds/rects';
import type { Sides } from '../../../core/document/node';
import { multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Rect } from '../../../core/geometry/types';
import type { PdfPage } from '../../../engines/pdf/objects/pdf-page';

/**
 * Returns the matrix from a page's user space to the document, including the page's rotation and unit. The
 * upper left corner of `box` goes to (`dx`, `dy`).
 */
export function pageMatrix(
  { rotate, userUnit }: Pick<PdfPage, 'rotate' | 'userUnit'>,
  box: Rect,
  dx = 0,
): Matrix {
  const { x, y, w, h } = box;
  const turns: Record<PdfPage['rotate'], Matrix> = {
    0: [1, 0, 0, 1, 0, 0],
    90: [0, 1, -1, 0, h, 0],
    180: [-1, 0, 0, -1, w, h],
    270: [0, -1, 1, 0, 0, w],
  };
  const placed: Matrix = [userUnit, 0, 0, userUnit, dx, 0];
  return multiplyMatrix(placed, multiplyMatrix(turns[rotate], [1, 0, 0, -1, -x, y + h]));
}

/** The maximum bleed of a document, in points. */
const MOST_BLEED = 72;

/** Returns how far the bleed reaches beyond the trimmed page, as the page is shown. */
export function pageBleed(page: PdfPage): Sides {
  const { w, h } = page.size('trim');
  const bleed = transformRectBounds(page.box('bleed'), pageMatrix(page, page.box('trim')));
  const side = (length: number) => clamp(Math.round(length * 1000) / 1000, 0, MOST_BLEED);
  return {
    top: side(-bleed.y),
    bottom: side(bleed.y + bleed.h - h),
    left: side(-bleed.x),
    right: side(bleed.x + bleed.w - w),
  };
}
