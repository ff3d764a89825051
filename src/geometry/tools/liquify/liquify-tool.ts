/*
 * Turns pointer and keyboard input into strokes that distort paths and into changes of the brush.
 * A press puts one of two gestures into `drag`: a resize if Alt is held, otherwise a stroke within
 * a document transaction. The brush size isn't kept here but read from the preferences when the
 * ring is drawn, so a resize, the bracket keys and the options dialog all show up with the next
 * overlay.
 */
import type { ToolEvent } from '../../../core/editor/tool-event';
import type { Point } from '../../../core/geometry/types';
import type { OverlayPainter } from '../../../core/render/canvas-hooks';
import type { Gesture } from '../../../editing/gestures/gesture';
import { GestureTool } from '../../../editing/gestures/gesture-tool';
import { BrushRing } from '../brush-ring';
import type { LiquifyOp } from './distort-anchors';
import { LiquifyStroke } from './liquify-stroke';
import { brushSettings, changeBrush, resetSettings, settingsFields, storeSettings } from './settings';

/** The factor by which the bracket keys resize the brush. */
const STEP = 1.1;

/** A brush that distorts the selected paths, or all paths if nothing is selected. */
export class LiquifyTool extends GestureTool {
  /** The kind of distortion, which is also the key of the tool's options. */
  get op(): LiquifyOp {
    return this.id as LiquifyOp;
  }

  override readonly pressesApart = true;
  private readonly ring = new BrushRing();

  override activate(): void {
    // The brush ring replaces the cursor.
    this.setCursor('none');
    this.status();
  }

  override deactivate(): void {
    super.deactivate();
    this.ring.hide();
  }

  override onHover(event: ToolEvent): void {
    this.ring.moveTo(event);
    this.overlay();
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor, op } = this;
    if (!editor) return;
    this.ring.moveTo(event);
    if (event.alt) this.drag = this.resizeBrush(event);
    else {
      // Without a transaction no drag starts, and the press only moves the ring.
      const tx = this.beginChange(() => editor.doc.begin(this.title));
      if (tx) this.drag = new LiquifyStroke(editor, op, tx, event);
    }
    this.overlay();
  }

  override onPointerMove(event: ToolEvent): void {
    // During a resize the ring stays at the press point, because the size is measured from there.
    if (this.drag instanceof LiquifyStroke) this.ring.moveTo(event);
    super.onPointerMove(event);
  }

  override onPointerUp(event: ToolEvent): void {
    this.ring.release(event);
    super.onPointerUp(event);
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    // Zero stands for any other key, which goes to the base class. From a width of 100, `]` gives
    // 110, and `[` then leads back to 100.
    const factor = event.key === ']' ? STEP : event.key === '[' ? 1 / STEP : 0;
    if (!factor) return super.onKeyDown(event);
    const { prefs } = this.app;
    const { w, h } = brushSettings(prefs);
    // Each side is clamped separately, so repeated shrinking of an uneven brush changes its
    // proportions once one side reaches 1.
    changeBrush(prefs, { w: Math.max(1, w * factor), h: Math.max(1, h * factor) });
    this.overlay();
    return true;
  }

  override drawOverlay(...overlay: Parameters<OverlayPainter>): void {
    super.drawOverlay(...overlay);
    const [context, editor] = overlay;
    const { show, ...brush } = brushSettings(this.app.prefs);
    if (show) this.ring.draw(context, editor, { ...brush, least: 2, cross: true });
  }

  override async openOptions(): Promise<void> {
    const { op, app, title } = this;
    const values = await app.dialogs.form({
      title: `${title} Tool Options`,
      fields: settingsFields(app.prefs, op, title),
      extraButtons: [{ label: 'Reset', action: 'reset', left: true }],
    });
    if (!values) return;
    // Reset takes precedence over values edited in the same dialog.
    if (values.__action === 'reset') resetSettings(app.prefs, op);
    else storeSettings(app.prefs, op, values);
    this.overlay();
  }

  /** Resizes the brush from its center to the pointer. */
  private resizeBrush({ x, y }: Point): Gesture {
    const { prefs } = this.app;
    const before = brushSettings(prefs);
    return {
      move(event) {
        // The press point is the center, so the distance counts twice: from (50, 50) to (80, 60)
        // the brush becomes 60 by 20, or 60 by 60 with Shift.
        const [w, h] = [Math.max(1, 2 * Math.abs(event.x - x)), Math.max(1, 2 * Math.abs(event.y - y))];
        changeBrush(prefs, event.shift ? { w: Math.max(w, h), h: Math.max(w, h) } : { w, h });
      },
      // Each move has already stored the new size, so only a cancel has something to write.
      end() {},
      cancel: () => changeBrush(prefs, before),
    };
  }
}
