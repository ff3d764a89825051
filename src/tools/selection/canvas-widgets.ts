import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Gesture } from '../../editing/gestures/gesture';

/** What follows the pointer once a handle was pressed. */
export type WidgetDrag = Pick<Gesture, 'move' | 'end' | 'cancel'>;

/** A control on the canvas that the pointer is on. */
export interface WidgetHandle {
  id: string;
  cursor?: string;
  /** Shown in the status bar. */
  tip?: string;
  begin(event: ToolEvent): WidgetDrag;
  doubleClick?(event: ToolEvent): void;
}

export interface CanvasWidget {
  hit(editor: Editor, event: ToolEvent): WidgetHandle | null | undefined;
}

declare module '../../core/editor/editor' {
  interface EditorExtras {
    /** The id of the widget handle under the pointer. */
    widgetHover?: string | null;
  }
}

/** Controls of features that the Selection tool hands presses to before it looks at the artwork. */
export const canvasWidgets = new Set<CanvasWidget>();

/** The handle under the pointer. A widget added later lies above those before it; one that throws is passed over. */
export function hitCanvasWidget(editor: Editor, event: ToolEvent): WidgetHandle | null {
  for (const widget of [...canvasWidgets].reverse()) {
    try {
      const handle = widget.hit(editor, event);
      if (handle) return handle;
    } catch (error) {
      console.warn('Canvas widget failed', error);
    }
  }
  return null;
}
