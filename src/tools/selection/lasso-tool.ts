/*
 * Collects the pointer positions of a drag into a loop and changes the selection once, on release.
 * Nodes near the loop are gathered first, then tested against the polygon. Shift and Alt count as
 * they were at the press.
 */
import type { ToolEvent } from '../../core/editor/tool-event';
import { pointInPolygon } from '../../core/geometry/point-in-polygon';
import type { Point } from '../../core/geometry/types';
import { drawDragOutline } from '../../editing/gestures/drag-outline';
import { DirectSelectionTool } from './direct-selection-tool';
import { deselectInRegion, nodesInLoop, selectInRegion } from './select-region';

/** Selects the anchors and objects inside a freehand loop. */
export class LassoTool extends DirectSelectionTool {
  override onHover(event: ToolEvent): void {
    super.onHover(event);
    // Replaces just the plain cursor, so that any other cursor set by the inherited hover stays.
    if (this.cursor === 'var(--cursor-direct)') this.setCursor('var(--cursor-lasso)');
  }

  override onPointerDown(press: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const loop: Point[] = [{ x: press.x, y: press.y }];
    this.drag = {
      move: ({ x, y }) => void loop.push({ x, y }),
      end() {
        // Fewer than three points enclose no area, so this is treated as a click on empty space.
        if (loop.length < 3) {
          if (!press.shift) editor.clearSelection();
          return;
        }
        const inside = ({ x, y }: Point) => pointInPolygon(x, y, loop);
        const nodes = nodesInLoop(editor, loop, inside);
        if (press.alt) deselectInRegion(editor, nodes, inside);
        else selectInRegion(editor, nodes, inside, { add: press.shift });
      },
      cancel() {},
      drawOverlay: context => drawDragOutline(context, editor, loop),
    };
  }
}
