import { clamp } from '../../base/numbers';
import type { TextNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import { applyMatrix, invertMatrix } from '../../core/geometry/matrix';
import type { Point, Rect } from '../../core/geometry/types';
import { drawMarquee } from '../../editing/gestures/drag-outline';
import { dragRect } from '../../editing/gestures/drag-rect';
import { type Gesture, isDragged } from '../../editing/gestures/gesture';
import { pathMeasure } from '../../engines/type/layout/path-text';
import type { TypeSession } from '../editing/type-session';

/** Selects text from the press to the pointer. */
export function selectText(session: TypeSession): Gesture {
  return {
    move({ x, y }) {
      const offset = session.indexAt(x, y);
      if (offset !== session.caret) session.setSelection(session.anchor, offset);
    },
    end: () => session.focus(),
    cancel() {},
  };
}

/** Moves text along its path. `tx` is the open transaction. */
export function slideAlongPath(editor: Editor, id: string, tx: { commit(): void; cancel(): void }): Gesture {
  return {
    move({ x, y }) {
      const node = editor.doc.get(id);
      if (node?.type !== 'text') return;
      const path = pathMeasure(node);
      const at = applyMatrix(invertMatrix(node.transform), x, y);
      const start = clamp(path.project(at.x, at.y).u, 0, Math.max(0, path.length - 1));
      editor.doc.update(id, { pathOptions: { ...node.pathOptions, start } });
    },
    end: () => tx.commit(),
    cancel: () => tx.cancel(),
  };
}

/** Returns the position of the bracket where text starts on its path, in document coordinates. */
export function startBracket(node: TextNode): Point | null {
  if (node.kind !== 'path' || !node.pathAnchors?.length) return null;
  const { x, y } = pathMeasure(node).at(node.pathOptions?.start ?? 0);
  return applyMatrix(node.transform, x, y);
}

/** Creates type at a click, or in a dragged frame. */
export function createType(
  editor: Editor,
  press: ToolEvent,
  made: { click(event: ToolEvent): void; drag(frame: Rect): void },
): Gesture {
  let frame: Rect | null = null;
  return {
    move(event) {
      if (frame || isDragged(editor, press, event, 4)) frame = dragRect(press, event, { shift: event.shift });
    },
    end(event) {
      if (!frame) made.click(event);
      else if (frame.w >= 2 && frame.h >= 2) made.drag(frame);
    },
    cancel() {},
    drawOverlay: context => frame && drawMarquee(context, editor, frame),
  };
}
