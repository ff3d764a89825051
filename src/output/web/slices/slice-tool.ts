import type { ToolEvent } from '../../../core/editor/tool-event';
import { GestureTool } from '../../../editing/gestures/gesture-tool';
import { drawSlice } from './slice-gestures';

/** Draws slices. */
export class SliceTool extends GestureTool {
  override activate(): void {
    super.activate();
    this.overlay();
  }

  override deactivate(): void {
    super.deactivate();
    this.overlay();
  }

  override onPointerDown(press: ToolEvent): void {
    if (this.editor) this.drag = drawSlice(this.editor, press, begin => this.beginChange(begin));
  }
}
