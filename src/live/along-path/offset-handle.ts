/*
 * Lets the user drag the start offset of a group along its path on the canvas. The hit test and
 * the painter both take the handle from `onPathOffsetHandle`, so it can be grabbed exactly when
 * and where it is drawn. A drag projects the pointer onto the path and stores the distance as a
 * fraction of the path's length.
 */
import { roundTo } from '../../base/numbers';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { PathPlace } from '../../core/geometry/arc-length';
import type { ThemeColors } from '../../core/render/canvas-hooks';
import { reachOf } from '../../editing/gestures/gesture';
import type { App } from '../../shell/app/app';
import type { WidgetHandle } from '../../tools/selection/canvas-widgets';
import { dragWidget, selectBeneath, showsWidgets } from '../../tools/widgets/widget-drag';
import { onPathSampler } from './on-path-artwork';
import { isOnPath, type OnPathNode } from './on-path-options';

const ID = 'onPath:offset';

/** Returns the handle for the start offset of the selected or isolated group if the pointer is on it. */
export function offsetHandleAt(app: App, editor: Editor, event: ToolEvent): WidgetHandle | null {
  const handle = onPathOffsetHandle(app, editor);
  // Compares screen positions, so the reach doesn't depend on the zoom.
  if (!handle || Math.hypot(event.sx - handle.x, event.sy - handle.y) > reachOf(event, 8)) return null;
  return {
    id: ID,
    cursor: 'grab',
    tip: 'Drag along the path to move where the objects start',
    begin: () => dragOffset(editor, handle.group),
  };
}

export function drawOffsetHandle(
  app: App,
  context: CanvasRenderingContext2D,
  editor: Editor,
  colors: ThemeColors,
): void {
  const handle = onPathOffsetHandle(app, editor);
  if (!handle) return;
  const color = colors.selection || '#4f80ff';
  context.save();
  // The half pixel puts the origin at the center of a pixel. After the rotation, the triangle's
  // tip at (6, 0) points in the direction of the path.
  context.translate(Math.round(handle.x) + 0.5, Math.round(handle.y) + 0.5);
  context.rotate(handle.angle);
  context.beginPath();
  context.moveTo(-5, -6);
  context.lineTo(6, 0);
  context.lineTo(-5, 6);
  context.closePath();
  context.fillStyle = editor.widgetHover === ID ? color : '#ffffff';
  context.strokeStyle = color;
  context.lineWidth = 1.5;
  context.fill();
  context.stroke();
  context.restore();
}

function onPathOffsetHandle(app: App, editor: Editor): (PathPlace & { group: OnPathNode }) | null {
  if (app.toolId !== 'selection' || !showsWidgets(app, editor)) return null;
  const { doc, view, isolation } = editor;
  const top = editor.topSelection();
  // A single selected object takes precedence over the isolated group. Selecting one ordinary
  // object inside the group therefore hides the handle.
  const group = doc.get((top.length === 1 ? top[0] : isolation) ?? '');
  if (!isOnPath(group) || doc.isLocked(group.id) || doc.isHidden(group.id)) return null;
  const sampler = onPathSampler(doc, group);
  // A path without length has no handle, which also keeps `dragOffset` from dividing by zero.
  if (!sampler?.length) return null;
  const { x, y, angle } = sampler.at((group.live.offset ?? 0) * sampler.length);
  return { ...view.toScreen(x, y), angle, group };
}

function dragOffset(editor: Editor, group: OnPathNode) {
  const { length, closed, nearest } = onPathSampler(editor.doc, group)!;
  return dragWidget(editor, {
    label: 'Objects on Path Offset',
    click: selectBeneath(editor),
    follow({ x, y }) {
      // `s` is the distance along the path: 50 on a path of length 200 gives 0.25, shown as 25%.
      // On an open path, an offset of 1 would leave no length after the start, and evenly spaced
      // objects would all pile up at the end.
      const offset = Math.min(nearest(x, y).s / length, closed ? 1 : 0.999);
      return {
        text: `Offset: ${roundTo(offset * 100, 1)}%`,
        // `group` is the record from the start of the drag, so each step replaces only its offset
        // and doesn't build on the previous step.
        change: () => editor.doc.update(group.id, { live: { ...group.live, offset } }),
      };
    },
  });
}
