import { fromFramePoint, rectCenter } from '../../core/bounds/rects';
import type { Editor } from '../../core/editor/editor';
import type { LastTransform } from '../../core/editor/editor-types';
import { applyMatrix, multiplyMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Matrix, Point } from '../../core/geometry/types';

/** The centers of the bounding box of a selection, and of its rotated frame. */
export interface SelectionMiddles {
  box: Point | null;
  frame: Point | null;
}

/** Returns the center of the selection's bounding box, without strokes and effects. */
export function selectionCenter(editor: Editor): Point | null {
  const bounds = editor.selectionBounds(false);
  return bounds && rectCenter(bounds);
}

export function selectionMiddles(editor: Editor): SelectionMiddles {
  const frame = editor.selectionFrame();
  const middle = frame && rectCenter(frame);
  return { box: selectionCenter(editor), frame: middle && fromFramePoint(frame, middle.x, middle.y) };
}

/** Returns the center of the selection that a transform leaves in place, or undefined if it moves both. */
export function middleKept(matrix: Matrix, middles: SelectionMiddles): LastTransform['middle'] {
  for (const of of ['box', 'frame'] as const) {
    const point = middles[of];
    const moved = point && applyMatrix(matrix, point.x, point.y);
    if (moved && Math.hypot(moved.x - point.x, moved.y - point.y) < 1e-6) return { ...point, of };
  }
  return undefined;
}

/** Returns the matrix of the last transform, moved to the same center of the current selection. */
export function aboutMiddleNow(editor: Editor, matrix: Matrix, middle: LastTransform['middle']): Matrix {
  const now = middle && selectionMiddles(editor)[middle.of];
  if (!now) return matrix;
  const [dx, dy] = [now.x - middle.x, now.y - middle.y];
  return multiplyMatrix(translateMatrix(dx, dy), multiplyMatrix(matrix, translateMatrix(-dx, -dy)));
}
