/*
 * Lets the pointer pick up a guide on the canvas and drag it. The widget's hit test looks up the
 * guide under the pointer and answers with an id, a cursor and a callback that starts the drag.
 * Starting selects the guide and opens a document step, which stays open while moves replace the
 * guide in the document, until the gesture either commits or cancels it.
 */
import type { Editor } from '../../core/editor/editor';
import { formatDocLength } from '../../core/editor/measures';
import { rulerOrigin } from '../../core/editor/ruler-origin';
import type { ToolEvent } from '../../core/editor/tool-event';
import { type Gesture, reachOf } from '../../editing/gestures/gesture';
import type { CanvasWidget } from '../../tools/selection/canvas-widgets';
import type { SelectionTool } from '../../tools/selection/selection-tool';
import { guideAt, selectGuide, setGuide } from './guides';

/** The distance in screen pixels at which a press becomes a drag. */
const THRESHOLD = 2;

/** Lets the Selection tool drag guides where there is no object or handle. */
export function guideWidget(tool: SelectionTool): CanvasWidget {
  return {
    hit(editor, event) {
      const index = guideAt(editor, event, reachOf(event, 3));
      if (index < 0 || tool.boxPartAt(event) || tool.hitAt(event)) return null;
      const { axis } = editor.doc.root.guides[index];
      return {
        id: `guide-${index}`,
        cursor: axis === 'x' ? 'ew-resize' : 'ns-resize',
        begin: press => dragGuide(editor, press, index),
      };
    },
  };
}

/** Drags a guide. Dropping it on its ruler deletes it. */
function dragGuide(editor: Editor, press: ToolEvent, index: number): Gesture {
  const { doc, view, viewOptions } = editor;
  selectGuide(editor, index);
  // The guide is read once, so each move adds the whole pointer travel to the starting position. A
  // guide at 100 that is pressed at 101 and moved to 130 lands on 129.
  const guide = doc.root.guides[index];
  const { axis } = guide;
  const step = doc.begin('Move Guide');
  let isMoved = false;
  return {
    move(event) {
      const pos = guide.pos + event[axis] - press[axis];
      // Once true, this stays true, so a guide brought back near its start still follows. At zoom
      // 2, one document unit of travel is enough.
      isMoved ||= Math.abs(pos - guide.pos) * view.zoom >= THRESHOLD;
      if (!isMoved) return;
      setGuide(doc, index, { ...guide, pos });
      const origin = rulerOrigin(editor);
      const text = `${axis.toUpperCase()}: ${formatDocLength(editor, pos - origin[axis])}`;
      editor.feedback = { sx: event.sx, sy: event.sy, text };
    },
    end({ sx, sy }) {
      if (isMoved && viewOptions.rulers && (axis === 'x' ? sx : sy) < 0) {
        // The removal comes before the commit, so it belongs to the same step as the move.
        setGuide(doc, index, null);
        selectGuide(editor, null);
      }
      step.commit();
    },
    cancel: () => step.cancel(),
  };
}
