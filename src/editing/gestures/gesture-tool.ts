import type { ToolEvent } from '../../core/editor/tool-event';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import { clearFeedback, type Gesture } from './gesture';
import { Tool } from './tool';

/** A tool whose pointer press starts a gesture. The gesture receives all pointer events until it ends. */
export class GestureTool extends Tool {
  drag: Gesture | null = null;

  override deactivate(): void {
    this.cancel();
  }

  /**
   * Replaces an anchor selection by a selection of whole objects. For tools with a bounding box, where keys
   * would otherwise move or delete only the selected anchors.
   */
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

  /** Escape cancels the gesture. */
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

  /** A gesture never outlives its tool or document. */
  override commit(): void {
    this.cancel();
  }

  override drawOverlay(...overlay: Parameters<OverlayPainter>): void {
    this.drag?.drawOverlay?.(...overlay);
  }
}
