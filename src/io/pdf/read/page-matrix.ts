import { multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Rect } from '../../../core/geometry/types';
import type { PdfPage } from '../objects/pdf-page';

/**
 * From a page's user space to the document: its box comes to lie at (`dx`, `dy`), turned and as large as a viewer shows
 * it.
 */
export function pageMatrix(
  { rotate, userUnit }: Pick<PdfPage, 'rotate' | 'userUnit'>,
  box: Rect,
  dx = 0,
  dy = 0,
): Matrix {
  const { x, y, w, h } = box;
  const turns: Record<PdfPage['rotate'], Matrix> = {
    0: [1, 0, 0, 1, 0, 0],
    90: [0, 1, -1, 0, h, 0],
    180: [-1, 0, 0, -1, w, h],
    270: [0, -1, 1, 0, 0, w],
  };
  const placed: Matrix = [userUnit, 0, 0, userUnit, dx, dy];
  return multiplyMatrix(placed, multiplyMatrix(turns[rotate], [1, 0, 0, -1, -x, y + h]));
}
