import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Gesture } from '../../editing/gestures/gesture';

/** A draggable handle of a canvas widget. */
export interface WidgetHandle {
  id: string;
  cursor?: string;
  /** A text for the status bar. */
  tip?: string;
  begin(event: ToolEvent): Gesture;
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

/** Controls of features on the canvas. The Selection tool checks them before the artwork. */
export const canvasWidgets = new Set<CanvasWidget>();

/**
 * Returns the widget handle under the pointer. Widgets added later are on top. Ignores widgets that throw an
 * error.
 */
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
