/*
 * Pans the view while the pointer is dragged and shows a closed hand until the drag ends. A
 * canceled drag leaves the view where it is.
 */
import type { ToolEvent } from '../../core/editor/tool-event';
import { GestureTool } from '../../editing/gestures/gesture-tool';

export class HandTool extends GestureTool {
  static override readonly id: string = 'hand';
  static override readonly label: string = 'Hand Tool';
  static override readonly shortcut: string = 'H';
  static override readonly icon: string = 'tool-hand';
  static override readonly hint: string = 'Drag to move the view | Hold Space with any tool to pan';
  static override readonly cursor: string = 'grab';

  override onPointerDown(press: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    // Each move adds the whole distance from the press to this starting pan, so nothing
    // accumulates. Screen coordinates are needed, since document coordinates shift with the pan
    // itself.
    const { panX, panY } = editor.view;
    const letGo = () => this.setCursor('grab');
    this.setCursor('grabbing');
    this.drag = {
      move({ sx, sy }) {
        editor.view.set({ panX: panX + sx - press.sx, panY: panY + sy - press.sy });
        editor.viewChanged();
      },
      end: letGo,
      cancel: letGo,
    };
  }

  override onDoubleClick(): void {
    this.editor?.fitArtboard();
  }

  override openOptions(): void {
    void this.app.commands.run('view.fitArtboard');
  }
}
