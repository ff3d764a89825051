import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Rect } from '../../core/geometry/types';
import { drawMarquee } from './drag-outline';
import { dragRect } from './drag-rect';
import type { Gesture } from './gesture';

/**
 * Creates a gesture that draws a marquee and passes its rectangle to `select`, unless it is smaller than
 * `least` pixels.
 */
export function marqueeGesture(
  editor: Editor,
  press: ToolEvent,
  select: (rect: Rect) => void,
  least = 2,
): Gesture {
  let corner = press;
  const rect = () => dragRect(press, corner);
  return {
    move(event) {
      corner = event;
    },
    end() {
      const area = rect();
      if (Math.max(area.w, area.h) * editor.view.zoom > least) select(area);
    },
    cancel() {},
    drawOverlay: context => drawMarquee(context, editor, rect()),
  };
}
