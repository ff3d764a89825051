/*
 * Turns the view by the angle that the pointer sweeps around the middle of the canvas, starting
 * from the rotation at the press, which a cancel restores.
 */
import type { ToolEvent } from '../../core/editor/tool-event';
import { GestureTool } from '../../editing/gestures/gesture-tool';

/** Rotates the view without changing the document. */
export class RotateViewTool extends GestureTool {
  override onPointerDown(press: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const { view } = editor;
    const { rotation, width, height } = view;
    const angleAt = ({ sx, sy }: ToolEvent) => (Math.atan2(sy - height / 2, sx - width / 2) * 180) / Math.PI;
    const start = angleAt(press);
    this.drag = {
      move(event) {
        // Shift rounds the resulting rotation and not the sweep: from 10 degrees, a sweep of 12
        // gives 22 and snaps to 15.
        const turned = rotation + angleAt(event) - start;
        view.rotateView(event.shift ? Math.round(turned / 15) * 15 : turned);
        editor.viewChanged();
      },
      end() {},
      cancel() {
        view.rotateView(rotation);
        editor.viewChanged();
      },
    };
  }

  override onDoubleClick(): void {
    this.editor?.view.rotateView(0);
    this.editor?.viewChanged();
  }

  override openOptions(): void {
    void this.app.commands.run('view.resetRotation');
  }
}
