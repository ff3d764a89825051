import { roundTo } from '../../base/numbers';
import type { Editor } from '../../core/editor/editor';
import { applyMatrix, multiplyMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Matrix, Point, Rect } from '../../core/geometry/types';
import { selectedPointsBounds } from '../../editing/gestures/selected-points';
import type { TransformStep } from './action-records';

type Relative = Pick<TransformStep, 'm' | 'd' | 'still'>;

/** What is transformed: the selected points, or the selection without its strokes and effects. */
export function selectionBox(editor: Editor): Rect | null {
  return selectedPointsBounds(editor) ?? editor.selectionBounds(false);
}

const middleOf = ({ x, y, w, h }: Rect): Point => ({ x: x + w / 2, y: y + h / 2 });

/** A matrix as it can be done to any selection, from the box of the one that it was done to. */
export function relativeTransform([a, b, c, d, e, f]: Matrix, box: Rect): Relative {
  const { x, y } = middleOf(box);
  const moved: Relative = { m: [a, b, c, d], d: [a * x + c * y + e - x, b * x + d * y + f - y] };
  const isMove = Math.abs(a - 1) + Math.abs(b) + Math.abs(c) + Math.abs(d - 1) < 1e-9;
  if (isMove || Math.hypot(...moved.d) < 1e-9) return moved;
  const still = pointAtRest([a, b, c, d, e, f], { x, y });
  return still ? { ...moved, still: shareOf(box, still) } : moved;
}

/** The same for the selection in a box: about the same share of it, else with the same distance for its middle. */
export function absoluteTransform({ m, d, still }: Relative, box: Rect): Matrix {
  const from = still ? placeIn(box, still) : middleOf(box);
  const to = still ? from : { x: from.x + d[0], y: from.y + d[1] };
  const linear: Matrix = [m[0], m[1], m[2], m[3], 0, 0];
  return multiplyMatrix(
    translateMatrix(to.x, to.y),
    multiplyMatrix(linear, translateMatrix(-from.x, -from.y)),
  );
}

/** A point as a share of a box. A side without length is measured by the other one. */
export function shareOf(box: Rect, point: Point): Point {
  const size = Math.max(box.w, box.h) || 1;
  return {
    x: roundTo((point.x - box.x) / (box.w || size), 9),
    y: roundTo((point.y - box.y) / (box.h || size), 9),
  };
}

export function placeIn(box: Rect, share: Point): Point {
  const size = Math.max(box.w, box.h) || 1;
  return { x: box.x + share.x * (box.w || size), y: box.y + share.y * (box.h || size) };
}

/** Of all points that a transform leaves where they are, the one that is nearest to another point. */
function pointAtRest(matrix: Matrix, near: Point): Point | null {
  const [a, b, c, d] = matrix;
  const moved = applyMatrix(matrix, near.x, near.y);
  const [dx, dy] = [moved.x - near.x, moved.y - near.y];
  // The step from `near` solves (1 − M) step = (dx, dy); where that has no single solution, the shortest one counts.
  const [p, q, r, s] = [1 - a, -c, -b, 1 - d];
  const determinant = p * s - q * r;
  const square = p * p + q * q + r * r + s * s;
  const step =
    Math.abs(determinant) > 1e-9 * square
      ? { x: (s * dx - q * dy) / determinant, y: (p * dy - r * dx) / determinant }
      : { x: (p * dx + r * dy) / square, y: (q * dx + s * dy) / square };
  const point = { x: near.x + step.x, y: near.y + step.y };
  const image = applyMatrix(matrix, point.x, point.y);
  return Math.hypot(image.x - point.x, image.y - point.y) < 1e-6 ? point : null;
}
