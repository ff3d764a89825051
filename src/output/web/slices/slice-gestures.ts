/*
 * Turns presses and drags into new, resized or moved slices. Drawing keeps its rectangle outside
 * the document and adds a slice at the end, whereas resizing and moving open a transaction at the
 * first real movement, update it as the pointer moves, and commit or cancel it. LateStep holds
 * that delayed start, so a plain click leaves the document unchanged. Distances are measured from
 * the press and applied to the starting positions, so rounding doesn't build up over a drag.
 */
import type { OpenChange } from '../../../arrangement/artboards/artboard-gestures';
import type { Transaction } from '../../../core/document/history';
import type { Editor } from '../../../core/editor/editor';
import type { ToolEvent } from '../../../core/editor/tool-event';
import type { Rect } from '../../../core/geometry/types';
import type { HandleName } from '../../../core/render/bounding-box';
import { polygon } from '../../../core/render/selection-outlines';
import { dragRect } from '../../../editing/gestures/drag-rect';
import { type Gesture, isDragged } from '../../../editing/gestures/gesture';
import { resizeRectByHandle } from '../../../editing/gestures/resize-rect';
import { cornersOnScreen, sliceStrokeColor } from './slice-overlay';
import { setSliceSelection, sliceSelection } from './slice-selection';
import { addSlices, pixelRect, type SlicePatch, sliceById, type UserSlice, updateSlices } from './slices';
import { selectedRows, targetSlices } from './target-slices';

/** Smaller slices are treated as clicks, in screen pixels. */
const LEAST_SIDE = 2;

/** Draws a new slice. Shift constrains it to a square, Alt draws it from the center. */
export function drawSlice(editor: Editor, press: ToolEvent, open: OpenChange): Gesture {
  const { doc, view } = editor;
  let rect: Rect | null = null;
  return {
    move(event) {
      rect = dragRect(press, event, event);
      // The size and the outline use the pixel rectangle, while the exact one is kept for adding
      // the slice.
      showSize(editor, event, pixelRect(rect));
    },
    end() {
      // The size is compared on screen, not in the document: at a zoom of 0.5, a slice 3 points
      // wide measures 1.5 pixels and is dropped. The rectangle is still null if the pointer didn't
      // move.
      if (!rect || Math.min(rect.w, rect.h) * view.zoom < LEAST_SIDE) return;
      // A constant keeps its non-null type inside the callback below, which the reassigned
      // variable would not.
      const drawn = rect;
      const made = open(() => doc.transact('Make Slice', () => addSlices(doc, [drawn])));
      if (made) showNewSlices(editor, made);
    },
    cancel() {},
    drawOverlay(context) {
      if (!rect) return;
      context.strokeStyle = sliceStrokeColor(editor);
      context.lineWidth = 1;
      context.setLineDash([4, 3]);
      context.beginPath();
      polygon(context, cornersOnScreen(editor, pixelRect(rect)));
      context.stroke();
      // Resets the dashes so that whatever is painted next on this context has solid lines.
      context.setLineDash([]);
    },
  };
}

/** Selects new slices, and makes slices visible if they are hidden. */
export function showNewSlices(editor: Editor, ids: readonly string[]): void {
  if (!editor.viewOptions.slices) editor.setViewOption('slices', true);
  setSliceSelection(editor, ids);
}

/** Resizes a slice by a handle. Dragging past the opposite side flips it. */
export function resizeSlice(
  editor: Editor,
  press: ToolEvent,
  { id, ...start }: UserSlice,
  handle: HandleName,
  open: OpenChange,
): Gesture {
  const { doc } = editor;
  const step = new LateStep(editor, press, () => open(() => doc.begin('Resize Slice')));
  // The starting place of the dragged handle. With x = 10 and w = 40, an east handle starts at 50
  // and a west one at 10, and the pointer's distance is added to that. Using the handle instead of
  // the pointer keeps the edge from jumping when the press is slightly off it.
  const corner = {
    x: start.x + (handle.includes('e') ? start.w : 0),
    y: start.y + (handle.includes('s') ? start.h : 0),
  };
  return {
    move(event) {
      if (!step.hasBegun(event)) return;
      const { dx, dy } = wholeDistance(press, event);
      const rect = resizeRectByHandle(start, handle, { x: corner.x + dx, y: corner.y + dy });
      updateSlices(doc, new Map([[id, rect]]));
      showSize(editor, event, rect);
    },
    end: () => step.tx?.commit(),
    cancel: () => step.tx?.cancel(),
  };
}

/**
 * Moves the selected slices, or copies of them with Alt. Automatic slices become user slices. Without
 * movement, it is a click.
 */
export function moveSlices(
  editor: Editor,
  press: ToolEvent,
  open: OpenChange,
  { onClick, onNothingToMove }: { onClick: () => void; onNothingToMove: () => void },
): Gesture {
  const { doc } = editor;
  // Remembered for cancel, because starting the move replaces the selection with promoted slices
  // or copies.
  const selected = [...sliceSelection(editor)];
  let moved: UserSlice[] = [];
  const step = new LateStep(editor, press, () => {
    // Object slices can't be moved by themselves. If nothing else is selected, no transaction
    // opens, and the message appears once per drag because LateStep doesn't try again.
    const movable = selectedRows(editor).filter(({ kind }) => kind !== 'object');
    if (!movable.length) {
      onNothingToMove();
      return null;
    }
    return open(() => {
      // The transaction must begin before promotion and copying, as both write to the document.
      // Cancelling then takes them back along with the movement.
      const tx = doc.begin(press.alt ? 'Duplicate Slice' : 'Move Slice');
      moved = userSlices(editor, targetSlices(editor, { promoteAuto: true }));
      if (press.alt) {
        const copies = moved.map(({ id: _, ...slice }) => ({ ...slice, name: '' }));
        // Read back from the document to get the ids of the copies. The moves then change the
        // copies and leave the originals where they were.
        moved = userSlices(editor, addSlices(doc, copies));
      }
      setSliceSelection(
        editor,
        moved.map(({ id }) => id),
      );
      return tx;
    });
  });
  return {
    move(event) {
      if (!step.hasBegun(event)) return;
      const { dx, dy } = wholeDistance(press, event);
      // The x and y in moved are those from the start of the drag and are not updated, so the full
      // distance is added on each move.
      updateSlices(
        doc,
        new Map(moved.map(({ id, x, y }): [string, SlicePatch] => [id, { x: x + dx, y: y + dy }])),
      );
      editor.feedback = { sx: event.sx, sy: event.sy, text: `dX: ${dx}\ndY: ${dy}` };
    },
    end() {
      // This tests isTried and not the transaction: a drag that was refused is still a drag and
      // must not change the selection as a click would.
      if (step.isTried) step.tx?.commit();
      else onClick();
    },
    cancel() {
      // Without a transaction the selection was not touched, so there is nothing to restore.
      if (!step.tx) return;
      step.tx.cancel();
      setSliceSelection(editor, selected);
    },
  };
}

const userSlices = ({ doc }: Editor, ids: readonly string[]): UserSlice[] =>
  ids.flatMap(id => {
    const slice = sliceById(doc, id);
    return slice?.kind === 'user' ? slice : [];
  });

/** Opens a transaction when a press becomes a drag, unless the document is read-only. */
class LateStep {
  tx: Transaction | null = null;
  private readonly editor: Editor;
  private readonly press: ToolEvent;
  private readonly begin: () => Transaction | null;
  /** Whether the press has become a drag, even if no transaction could be opened. */
  isTried = false;

  constructor(editor: Editor, press: ToolEvent, begin: () => Transaction | null) {
    this.editor = editor;
    this.press = press;
    this.begin = begin;
  }

  hasBegun(event: ToolEvent): boolean {
    // The attempt is made once. If begin returns null, later moves skip it and the method keeps
    // returning false.
    if (!this.isTried && isDragged(this.editor, this.press, event)) {
      this.isTried = true;
      this.tx = this.begin();
    }
    return !!this.tx;
  }
}

/** Slice positions are whole points. */
function wholeDistance(from: ToolEvent, to: ToolEvent): { dx: number; dy: number } {
  // Math.round(-0.3) gives -0, and adding 0 turns that into plain 0.
  return { dx: Math.round(to.x - from.x) + 0, dy: Math.round(to.y - from.y) + 0 };
}

function showSize(editor: Editor, { sx, sy }: ToolEvent, { w, h }: Rect): void {
  editor.feedback = { sx, sy, text: `W: ${Math.round(w)}\nH: ${Math.round(h)}` };
}
