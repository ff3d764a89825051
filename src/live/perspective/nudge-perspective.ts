import { transformNodes } from '../../core/bounds/transform-nodes';
import type { Editor } from '../../core/editor/editor';
import { translateMatrix } from '../../core/geometry/matrix';
import { copyInPlace } from '../../editing/gestures/copy-in-place';
import { isPerspectiveAttachment } from './perspective-group';

/**
 * Moves or copies the selection by a distance; perspective art moves on its plane. Repeated moves are
 * combined into one undo step.
 */
export function nudgePerspective(editor: Editor, dx: number, dy: number, copy: boolean): void {
  const { doc } = editor;
  doc.transact(
    copy ? 'Duplicate' : 'Move',
    () => {
      const top = copy ? copyInPlace(editor, editor.topSelection()) : editor.topSelection();
      const moved = top.flatMap(id => {
        const node = doc.get(id);
        return isPerspectiveAttachment(node) ? node.children : id;
      });
      transformNodes(doc, moved, translateMatrix(dx, dy));
    },
    { coalesce: copy ? null : 'perspective-nudge' },
  );
}
