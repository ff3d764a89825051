import type { Editor } from '../../core/editor/editor';
import { multiplyMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Matrix, Point } from '../../core/geometry/types';
import type { TransformStep } from './action-records';

type Relative = Pick<TransformStep, 'm' | 'd'>;

/** The middle of the selection, without its strokes and effects. */
export function selectionCenter(editor: Editor): Point | null {
  const box = editor.hasSelection() && editor.selectionBounds(false);
  return box ? { x: box.x + box.w / 2, y: box.y + box.h / 2 } : null;
}

/** A matrix as it can be done to any selection, from the middle of the one that it was done to. */
export function relativeTransform([a, b, c, d, e, f]: Matrix, { x, y }: Point): Relative {
  return { m: [a, b, c, d], d: [a * x + c * y + e - x, b * x + d * y + f - y] };
}

/** The same for a selection with another middle, which moves as far. */
export function absoluteTransform({ m: [a, b, c, d], d: [dx, dy] }: Relative, { x, y }: Point): Matrix {
  return multiplyMatrix(
    translateMatrix(x + dx, y + dy),
    multiplyMatrix([a, b, c, d, 0, 0], translateMatrix(-x, -y)),
  );
}
