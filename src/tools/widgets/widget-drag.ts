import type { Transaction } from '../../core/document/history';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { clearFeedback, reachOf } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { hitTestDocument } from '../../editing/gestures/hit-test';
import type { App } from '../../shell/app/app';
import type { WidgetDrag } from '../selection/canvas-widgets';

/** How near to the middle of a widget the pointer has to be, in screen pixels. */
const REACH = 7.5;

/** What the widgets are drawn in, and those that can't go further. */
export const WIDGET_COLOR = '#4f80ff';
export const LIMIT_COLOR = '#e5484d';

/** What a move of the pointer does: a change of the document with the text that tells of it. */
export interface WidgetStep {
  text: string;
  change(): void;
}

export interface WidgetDragOptions {
  /** The undo text. */
  label: string;
  /** Answers null for a move that changes nothing. */
  follow(event: ToolEvent): WidgetStep | null;
  /** Runs when the widget is let go without a change. */
  click?(event: ToolEvent): void;
}

let held: object | null = null;

/** Follows the pointer with a widget. All that it changes is one undo step, which begins with the first change. */
export function dragWidget(editor: Editor, { label, follow, click }: WidgetDragOptions): WidgetDrag {
  let tx: Transaction | null = null;
  const drag: WidgetDrag = {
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
 * The `click` of widgets that lie on the very objects that somebody has isolated to edit them: it selects what is
 * beneath, which might be too small to be clicked anywhere else.
 */
export function selectBeneath(editor: Editor): (event: ToolEvent) => void {
  return event => {
    if (!editor.isolation) return;
    const hit = hitTestDocument(editor.doc, event.x, event.y, hitTolerance(editor, reachOf(event, 3)), {
      filter: ({ id }) => editor.inIsolation(id),
    });
    const target = hit && editor.selectionTarget(hit.id);
    if (target) editor.select([target.id], { toggle: event.shift });
  };
}

/** Whether widgets can be used on an editor: not by viewers, and not while the tool drags something else. */
export function showsWidgets(app: App, editor: Editor): boolean {
  const isBusy = app.tool instanceof GestureTool && !!app.tool.drag && !held;
  return editor === app.editor && !editor.doc.readOnly && !isBusy;
}

/** Whether the pointer is on a widget. A finger has to be nearer on a small object, which it may mean to move. */
export function isOnWidget(editor: Editor, event: ToolEvent, x: number, y: number): boolean {
  const bounds = editor.selectionBounds(false);
  const room = bounds ? (Math.min(bounds.w, bounds.h) * editor.view.zoom) / 8 : 0;
  const reach = Math.max(REACH, Math.min(reachOf(event, REACH), room));
  return Math.hypot(event.sx - x, event.sy - y) <= reach;
}
