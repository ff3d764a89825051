import type { Editor } from '../../core/editor/editor';
import type { Point } from '../../core/geometry/types';
import { selectedPointsBounds } from './selected-points';

/** The middle of the selected points, or of the selection's bounds, strokes and effects not counted. */
export function selectionCenter(editor: Editor): Point | null {
  const bounds = selectedPointsBounds(editor) ?? editor.selectionBounds(false);
  return bounds && { x: bounds.x + bounds.w / 2, y: bounds.y + bounds.h / 2 };
}
