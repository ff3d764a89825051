/*
 * Reshapes the perspective grid by dragging its handles on the canvas. Hovering, pressing and
 * double-clicking share one hit test, which finds nothing while the grid is hidden. A press on a
 * handle creates a gesture and hands it over in `drag`; its moves store a new grid and then
 * reposition any art carried by Shift. Visibility, lock and snapping are read from the view state
 * of the editor at each use, so a change there takes effect with the next event.
 */
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import { clearFeedback, type Gesture, isDragged, reachOf } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { docPerspectiveGrid } from './document-grid';
import { drawGridHandles } from './draw-handles';
import {
  dragGridHandle,
  type GridHandle,
  type GridHandleId,
  HANDLE_TOOLTIPS,
  handleAt,
  handleFeedback,
  planeOfHandle,
} from './grid-handles';
import { leaveCopies } from './move-plane';
import { attachmentsOnPlane, isPerspectiveAttachment } from './perspective-group';
import { handlePlaneKey } from './plane-keys';
import { setPlaneOffset, storeGrid } from './store-grid';
import { perspectiveViewState, setPerspectiveView } from './view-state';

/** Edits the perspective grid by dragging its handles. */
export class PerspectiveGridTool extends GestureTool {
  private hovered: GridHandleId | null = null;
  private dragged: GridHandleId | null = null;

  override activate(): void {
    const { editor } = this;
    // Shows a hidden grid on activation, because its handles can't be hit otherwise.
    if (editor && !perspectiveViewState(editor).visible) setPerspectiveView(editor, { visible: true });
    super.activate();
    this.overlay();
  }

  override deactivate(): void {
    super.deactivate();
    this.hovered = null;
    this.overlay();
  }

  override onHover(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const handle = this.handleUnder(editor, event);
    // `hovered` holds null for no handle while `handle?.id` gives undefined. Without the
    // conversion, each move over empty canvas would count as a change and redraw the overlay.
    if (handle?.id !== (this.hovered ?? undefined)) {
      this.hovered = handle?.id ?? null;
      const { lock } = perspectiveViewState(editor);
      const change = handle && `${HANDLE_TOOLTIPS[handle.id]}: drag to change`;
      this.status(change ? change + (lock ? ' (the grid is locked)' : '') : undefined);
      this.overlay();
    }
    // Set on each hover, not just when the handle changes, so that a lock toggled over the same
    // handle shows with the next move.
    this.setCursor(cursorFor(editor, handle));
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const { visible, lock } = perspectiveViewState(editor);
    // The press that reveals the grid ends here and can't also start a drag.
    if (!visible) {
      setPerspectiveView(editor, { visible: true });
      return;
    }
    const handle = this.handleUnder(editor, event);
    if (!handle) return;
    // Tested after the hit test, so that a press beside the handles gives no notice.
    if (lock) {
      this.app.notify('The perspective grid is locked. Unlock it in View > Perspective Grid.');
      return;
    }
    this.dragged = handle.id;
    this.setCursor(handle.kind === 'horizon' ? 'ns-resize' : 'grabbing');
    this.drag = this.dragHandle(editor, event, handle.id);
  }

  override onPointerUp(event: ToolEvent): void {
    super.onPointerUp(event);
    // Must come before the reset below, because `dragged` tells whether a handle was pressed.
    if (this.dragged) this.setCursor('grab');
    this.dragged = null;
  }

  override cancel(): void {
    super.cancel();
    this.dragged = null;
  }

  override onDoubleClick(event: ToolEvent): void {
    const handle = this.editor && this.handleUnder(this.editor, event);
    if (!handle) return;
    const plane = planeOfHandle(handle.id);
    if (plane) void this.app.commands.run('perspective.planePosition', { plane });
    else this.openOptions();
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    // The base class sees the key first; Escape hides the grid only if it didn't use it.
    if (super.onKeyDown(event)) return true;
    const { editor } = this;
    if (event.key !== 'Escape') return handlePlaneKey(this.app, event);
    if (!editor || !perspectiveViewState(editor).visible) return false;
    setPerspectiveView(editor, { visible: false });
    return true;
  }

  override openOptions(): void {
    void this.app.commands.run('perspective.define');
  }

  override drawOverlay(context: CanvasRenderingContext2D, editor: Editor): void {
    // The dragged handle takes precedence, since the pointer can leave it during a drag.
    drawGridHandles(context, editor, this.dragged ?? this.hovered);
  }

  private handleUnder(editor: Editor, event: ToolEvent): GridHandle | null {
    if (!perspectiveViewState(editor).visible) return null;
    return handleAt(editor, event.sx, event.sy, reachOf(event, 8));
  }

  /**
   * Each move is computed from the grid at the start of the drag. With Shift, a plane takes its art along;
   * with Shift and Alt, copies of the art stay behind.
   */
  private dragHandle(editor: Editor, press: ToolEvent, id: GridHandleId): Gesture {
    const { doc } = editor;
    const start = docPerspectiveGrid(doc);
    const plane = planeOfHandle(id);
    // Collected at the press, while the plane still has the offset that its art is matched
    // against. Shift pressed later doesn't add art; it only reaches `dragGridHandle`.
    const carried =
      plane && press.shift ? attachmentsOnPlane(doc, plane, start.planes[plane]).map(group => group.id) : [];
    const label = plane && press.shift ? 'Move Plane and Objects' : 'Edit Perspective Grid';
    const begin = () => {
      // The copies are made after the transaction has begun, so they belong to the same undo step.
      // Alt without Shift copies nothing, because `carried` is empty then.
      const step = this.beginChange(() => doc.begin(label));
      if (step && press.alt) leaveCopies(doc, carried);
      return step;
    };
    let step: ReturnType<typeof begin> = null;
    return {
      move: event => {
        // A click that never counts as a drag leaves `step` null, so nothing is committed.
        if (!step && isDragged(editor, press, event)) step = begin();
        if (!step) return;
        const { lockStation, snap } = perspectiveViewState(editor);
        // Measured from the press, not the previous move: from a press at x = 100, moves to 103
        // and 105 give `dx` 3 and then 5, both applied to `start`, so snapping errors don't add
        // up.
        const by = { dx: event.x - press.x, dy: event.y - press.y };
        const grid = dragGridHandle(start, id, event, { lockStation, snap, shift: event.shift, ...by });
        storeGrid(doc, grid);
        // Groups are fetched anew by id, as each update can replace their records. `plane!` holds
        // because `carried` is empty without a plane.
        for (const each of carried) {
          const group = doc.get(each);
          if (isPerspectiveAttachment(group)) setPlaneOffset(doc, grid, group, grid.planes[plane!]);
        }
        editor.feedback = { sx: event.sx, sy: event.sy, text: handleFeedback(editor, id, grid) };
      },
      end: () => step?.commit(),
      cancel: () => {
        step?.cancel();
        clearFeedback(editor);
      },
    };
  }
}

function cursorFor(editor: Editor, handle: GridHandle | null): string {
  if (!handle) return 'default';
  // The lock overrides the cursor of each kind of handle.
  if (perspectiveViewState(editor).lock) return 'not-allowed';
  if (handle.kind === 'horizon') return 'ns-resize';
  return handle.id === 'origin' || handle.id === 'v3' ? 'move' : 'grab';
}
