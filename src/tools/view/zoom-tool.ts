/*
 * Zooms one step at the pointer for a click, or fits the dragged area into the view. The choice is
 * made only when the pointer is released, and until then the drag just moves a corner of the
 * marquee.
 */
import type { ToolEvent } from '../../core/editor/tool-event';
import { drawMarquee } from '../../editing/gestures/drag-outline';
import { dragRect } from '../../editing/gestures/drag-rect';
import { GestureTool } from '../../editing/gestures/gesture-tool';

/** Minimum width and height of a drag that zooms to an area, in screen pixels. */
const LEAST_AREA = 4;

/** Zooms in, out or to an area. */
export class ZoomTool extends GestureTool {
  static override readonly id: string = 'zoom';
  static override readonly label: string = 'Zoom Tool';
  static override readonly shortcut: string = 'Z';
  static override readonly icon: string = 'tool-zoom';
  static override readonly hint: string =
    'Click to zoom in | Option+Click to zoom out | Drag to zoom into an area';
  static override readonly cursor: string = 'zoom-in';

  override onHover({ alt }: ToolEvent): void {
    this.setCursor(alt ? 'zoom-out' : 'zoom-in');
  }

  override onPointerDown(press: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    // Shared by the move, the end and the overlay, so that the marquee drawn last is also the area
    // that is fitted.
    let corner = press;
    const area = () => dragRect(press, corner);
    this.drag = {
      move(event) {
        corner = event;
      },
      end(event) {
        const { view } = editor;
        // Both sides must exceed the limit, so a long but flat drag is still a click.
        const wide = Math.abs(event.sx - press.sx) > LEAST_AREA;
        const high = Math.abs(event.sy - press.sy) > LEAST_AREA;
        corner = event;
        // Alt at the press rules out an area. Alt pressed later still allows one, but turns a
        // click into a step out.
        if (wide && high && !press.alt) view.fit(area(), 0);
        else view.stepZoom(press.alt || event.alt ? -1 : 1, { x: event.sx, y: event.sy });
        editor.viewChanged();
      },
      cancel() {},
      drawOverlay: context => {
        if (!press.alt) drawMarquee(context, editor, area());
      },
    };
  }

  override onDoubleClick(): void {
    this.editor?.actualSize();
  }

  override openOptions(): void {
    void this.app.commands.run('view.actualSize');
  }
}
