import type { Transaction } from '../../core/document/history';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import { clearFeedback, type Gesture, reachOf } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { objectAt } from '../../editing/gestures/object-at';
import type { App } from '../../shell/app/app';

/** Maximum distance of the pointer from the center of a widget, in screen pixels. */
const REACH = 7.5;

/** The color of widgets, and of those that have reached their limit. */
export const WIDGET_COLOR = '#4f80ff';
export const LIMIT_COLOR = '#e5484d';

/** The effect of a pointer movement: a change of the document and the text beside the pointer. */
export interface WidgetStep {
  text: string;
  change(): void;
}

export interface WidgetDragOptions {
  /** The undo text. */
  label: string;
  /** Returns null if nothing changes. */
  follow(event: ToolEvent): WidgetStep | null;
  /** Called on release if nothing has changed. */
  click?(event: ToolEvent): void;
}

let held: object | null = null;

/** Creates a drag of a widget. All changes form one undo step, which starts with the first change. */
export function dragWidget(editor: Editor, { label, follow, click }: WidgetDragOptions): Gesture {
  let tx: Transaction | null = null;
  const drag: Gesture = {
    move(event) {
      const step = follow(event);
      if (!step || (!tx && editor.doc.tx)) return;
      tx ??= editor.doc.begin(label);
      step.change();
      editor.feedback = { sx: event.sx, sy: event.sy, text: step.text };
      editor.emit('overlay');
    },
    end(event) {
      held = null;
      clearFeedback(editor);
      if (tx) tx.commit();
      else click?.(event);
    },
    cancel() {
      held = null;
      clearFeedback(editor);
      tx?.cancel();
    },
  };
  held = drag;
  return drag;
}

/**
 * Returns a `click` handler for widgets that can cover isolated objects. It selects the object below, which
 * may be too small to be clicked anywhere else.
 */
export function selectBeneath(editor: Editor): (event: ToolEvent) => void {
  return event => {
    if (!editor.isolation) return;
    const hit = objectAt(editor, event);
    const target = hit && editor.selectionTarget(hit.id);
    if (target) editor.select([target.id], { toggle: event.shift });
  };
}

/**
 * Returns true if widgets can be used: not in read-only documents, and not while the tool drags something
 * else.
 */
export function showsWidgets(app: App, editor: Editor): boolean {
  const isBusy = app.tool instanceof GestureTool && !!app.tool.drag && !held;
  return editor === app.editor && !editor.doc.readOnly && !isBusy;
}

/**
 * Returns true if the pointer is on a widget. On small objects, touches have to be closer, since they may be
 * meant for the object.
 */
export function isOnWidget(editor: Editor, event: ToolEvent, x: number, y: number): boolean {
  const bounds = editor.selectionBounds(false);
  const room = bounds ? (Math.min(bounds.w, bounds.h) * editor.view.zoom) / 8 : 0;
  const reach = Math.max(REACH, Math.min(reachOf(event, REACH), room));
  return Math.hypot(event.sx - x, event.sy - y) <= reach;
}
