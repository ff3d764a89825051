import type { ToolEvent } from '../../core/editor/tool-event';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import { clearFeedback, type Gesture } from './gesture';
import { Tool } from './tool';

/** A tool whose press begins a gesture, which then gets the pointer until it ends. */
export class GestureTool extends Tool {
  /** What the pressed pointer is doing. */
  drag: Gesture | null = null;

  override deactivate(): void {
    this.cancel();
  }

  /** For tools that frame whole objects: keys must not go on moving or deleting a few anchors beneath the frame. */
  protected selectWholeObjects(): void {
    const { editor } = this;
    if (editor?.anchors.size && this.app.tool === this) editor.select(editor.selection);
  }

  override onPointerMove(event: ToolEvent): void {
    this.drag?.move(event);
    if (this.drag) this.overlay();
  }

  override onPointerUp(event: ToolEvent): void {
    const { drag } = this;
    this.drag = null;
    if (!drag) return;
    clearFeedback(this.editor);
    drag.end(event);
    this.overlay();
  }

  /** Escape gives a gesture up. */
  override onKeyDown(event: KeyboardEvent): boolean {
    if (event.key !== 'Escape' || !this.drag) return false;
    this.cancel();
    return true;
  }

  override cancel(): void {
    const { drag } = this;
    this.drag = null;
    if (!drag) return;
    drag.cancel();
    clearFeedback(this.editor);
  }

  /** A gesture never outlives the tool or the document that it began in. */
  override commit(): void {
    this.cancel();
  }

  override drawOverlay(...overlay: Parameters<OverlayPainter>): void {
    this.drag?.drawOverlay?.(...overlay);
  }
}
