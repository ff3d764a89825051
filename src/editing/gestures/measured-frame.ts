import { angleThroughMatrix, transformRectBounds } from '../../core/bounds/rects';
import type { Editor } from '../../core/editor/editor';
import { multiplyMatrix, rotateMatrix } from '../../core/geometry/matrix';
import type { Frame } from '../../core/geometry/types';

/**
 * Returns the frame of the selection as it is shown. Drags that are previewed as a moved picture leave the
 * document unchanged until they end.
 */
export function measuredFrame(editor: Editor): Frame | null {
  const { dragPreview } = editor;
  const frame = editor.selectionFrame();
  if (!frame || !dragPreview?.ids.has(editor.topSelection()[0])) return frame;
  const { matrix } = dragPreview;
  const angle = angleThroughMatrix(frame.angle, matrix);
  const inFrame = multiplyMatrix(multiplyMatrix(rotateMatrix(-angle), matrix), rotateMatrix(frame.angle));
  return { ...transformRectBounds(frame, inFrame), angle };
}
