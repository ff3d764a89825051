/*
 * Handles the pointer and the keyboard while slices are being selected and edited. A press looks
 * for a handle first, then for a slice, and either changes the selection or starts a resize or
 * move gesture as the current drag. Document changes go through beginChange, directly or through
 * the open callback given to the gestures. The lock option leaves selecting possible but stops
 * moving, resizing, nudging and deleting.
 */
import type { OpenChange } from '../../../arrangement/artboards/artboard-gestures';
import type { Editor } from '../../../core/editor/editor';
import type { ToolEvent } from '../../../core/editor/tool-event';
import type { HandleName } from '../../../core/render/bounding-box';
import { ARROW_DIRECTIONS } from '../../../editing/gestures/arrow-directions';
import { reachOf } from '../../../editing/gestures/gesture';
import { GestureTool } from '../../../editing/gestures/gesture-tool';
import { resizeCursorFor } from '../../../editing/gestures/selection-frame';
import { deleteSelectedSlices } from './slice-actions';
import { moveSlices, resizeSlice } from './slice-gestures';
import { sliceHandles } from './slice-overlay';
import { selectedSlices, setSliceSelection, sliceSelection } from './slice-selection';
import { hitSlice, sliceTable } from './slice-table';
import { type SlicePatch, sliceById, updateSlices } from './slices';
import { selectedRows } from './target-slices';

/** The maximum distance from a handle for a hit, in screen pixels. */
const HANDLE_REACH = 7;

/** Selects, moves, copies, resizes and deletes slices. */
export class SliceSelectionTool extends GestureTool {
  /**
   * An arrow function keeps the tool as this when a gesture calls it later.
   */
  private readonly open: OpenChange = begin => this.beginChange(begin);

  override activate(): void {
    super.activate();
    // Handles and hidden slices are drawn depending on the active tool, so the overlay must be
    // painted again on entering and on leaving.
    this.overlay();
  }

  override deactivate(): void {
    super.deactivate();
    this.overlay();
  }

  override onHover(event: ToolEvent): void {
    const { editor } = this;
    const handle = editor && handleAt(editor, event);
    // Slices are not rotated, hence the angle of 0 for the resize cursor.
    this.setCursor(handle ? resizeCursorFor(editor, { angle: 0 }, handle) : 'default');
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor, open, app } = this;
    if (!editor) return;
    const selected = sliceSelection(editor);
    const handle = handleAt(editor, event);
    // A handle exists only if exactly one slice is selected, so the first id is the one to resize.
    const resized = handle && sliceById(editor.doc, [...selected][0]);
    if (resized?.kind === 'user') {
      this.drag = resizeSlice(editor, event, resized, handle!, open);
      return;
    }
    const hit = hitSlice(sliceTable(editor), event.x, event.y);
    if (!hit) {
      // Shift keeps the selection on a press beside the slices, so a near miss doesn't lose a
      // group being built up.
      if (!event.shift) setSliceSelection(editor, []);
    } else if (event.shift) {
      const others = [...selected].filter(id => id !== hit.id);
      // Shift toggles: a selected slice is removed, and another one is added at the end.
      setSliceSelection(editor, selected.has(hit.id) ? others : [...others, hit.id]);
    } else {
      const isLocked = editor.viewOptions.lockSlices;
      // Pressing a slice that is already selected keeps the whole group, so that it can be dragged
      // together. If no drag follows, onClick below reduces the selection to this slice. Locked
      // slices can't be dragged, so the selection is reduced at once.
      if (isLocked || !selected.has(hit.id)) setSliceSelection(editor, [hit.id]);
      if (!isLocked)
        this.drag = moveSlices(editor, event, open, {
          onClick: () => setSliceSelection(editor, [hit.id]),
          onNothingToMove: () => app.notify('Object slices follow their objects: move the object instead.'),
        });
    }
  }

  override onDoubleClick(event: ToolEvent): void {
    const { editor, app } = this;
    const hit = editor && hitSlice(sliceTable(editor), event.x, event.y);
    if (!hit) return;
    // The options command works on the selection, so the slice has to be selected before it runs.
    setSliceSelection(editor, [hit.id]);
    void app.commands.run('slice.options');
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    if (super.onKeyDown(event)) return true;
    const { editor } = this;
    // Keys are left alone during a drag, since deleting or nudging would change slices that the
    // gesture is still updating. Combinations with Ctrl or Command are left to others.
    if (!editor || this.drag || event.ctrlKey || event.metaKey) return false;
    const isLocked = editor.viewOptions.lockSlices;
    if (event.key === 'Delete' || event.key === 'Backspace') {
      // Returning false passes the key on, which happens only if no slice row is selected. A
      // locked slice therefore uses up the key without being deleted.
      if (!isLocked && selectedSlices(editor).length) this.beginChange(() => deleteSelectedSlices(editor));
      else if (!selectedRows(editor).length) return false;
      // If only an undeletable slice is selected, the key must not delete the selected artwork.
      return true;
    }
    return !isLocked && !!ARROW_DIRECTIONS[event.key] && this.nudge(editor, event);
  }

  private nudge(editor: Editor, { key, shiftKey }: KeyboardEvent): boolean {
    const { doc } = editor;
    // With Shift a step of 1 becomes 10, and a step of 0 stays 0.
    const [dx, dy] = ARROW_DIRECTIONS[key].map(way => way * (shiftKey ? 10 : 1));
    const patches = new Map<string, SlicePatch>();
    for (const id of selectedSlices(editor)) {
      const slice = sliceById(doc, id);
      // Object slices in the selection are skipped. If nothing remains to move, the key is
      // reported as unused.
      if (slice?.kind === 'user') patches.set(id, { x: slice.x + dx, y: slice.y + dy });
    }
    if (!patches.size) return false;
    // The common coalesce key marks repeated nudges as belonging together, so that holding an
    // arrow key need not fill the history.
    this.beginChange(() =>
      doc.transact('Nudge Slice', () => updateSlices(doc, patches), { coalesce: 'nudge-slice' }),
    );
    return true;
  }
}

/** Returns the handle of the selected slice at the pointer. */
function handleAt(editor: Editor, event: ToolEvent): HandleName | null {
  const handles = sliceHandles(editor);
  if (!handles) return null;
  const reach = reachOf(event, HANDLE_REACH);
  const names = Object.keys(handles) as HandleName[];
  // Handles and pointer are compared in screen pixels, so the reach doesn't depend on the zoom.
  // The hit area is a square around the handle, and where two overlap on a small slice, the first
  // in key order wins.
  return (
    names.find(name => {
      const { x, y } = handles[name];
      return Math.abs(x - event.sx) <= reach && Math.abs(y - event.sy) <= reach;
    }) ?? null
  );
}
