/*
 * Turns pointer and key input on the canvas into artboard changes. A press starts one of three
 * drags, chosen by what lies under the pointer: a handle of the active artboard, an artboard, or
 * free canvas. Hovering makes the same hit tests in the same order, so the cursor tells what a
 * press would do. While `drag` is set, the keys that delete and nudge change nothing.
 */
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { HandleName } from '../../core/render/bounding-box';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import { ARROW_DIRECTIONS } from '../../editing/gestures/arrow-directions';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { framePartAt, resizeCursorFor } from '../../editing/gestures/selection-frame';
import { deleteActiveArtboard } from './artboard-actions';
import { drawArtboard, moveArtboard, type OpenChange, resizeArtboard } from './artboard-gestures';
import { moveArtboardBy } from './artboard-list';
import { drawArtboardFrames } from './artboard-overlay';

/** Draws, moves, copies, resizes and deletes artboards on the canvas. */
export class ArtboardTool extends GestureTool {
  /**
   * An arrow function keeps `this` bound when the drag functions receive it as a plain value.
   */
  private readonly open: OpenChange = begin => this.beginChange(begin);

  override activate(): void {
    const { editor, app } = this;
    editor?.clearSelection();
    // The second argument forces the class on or off, so activating without an editor takes it
    // away instead of flipping it.
    app.root.classList.toggle('artboard-mode', !!editor);
    super.activate();
  }

  override deactivate(): void {
    super.deactivate();
    this.app.root.classList.remove('artboard-mode');
  }

  override onHover(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const handle = handleAt(editor, event);
    if (handle) this.setCursor(resizeCursorFor(editor, { angle: 0 }, handle));
    else if (editor.artboardAt(event.x, event.y) >= 0) this.setCursor(event.alt ? 'copy' : 'move');
    else this.setCursor('crosshair');
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor, open } = this;
    if (!editor) return;
    const handle = handleAt(editor, event);
    const index = editor.artboardAt(event.x, event.y);
    if (handle) this.drag = resizeArtboard(editor, event, editor.activeArtboard, handle, open);
    else if (index < 0) this.drag = drawArtboard(editor, event, open);
    else {
      // The pressed artboard becomes active before the drag starts, so a press without any
      // movement still activates it.
      editor.setActiveArtboard(index);
      this.drag = moveArtboard(editor, event, index, open);
      this.overlay();
    }
  }

  override onDoubleClick(event: ToolEvent): void {
    const { editor } = this;
    const index = editor?.artboardAt(event.x, event.y) ?? -1;
    if (!editor || index < 0) return;
    editor.setActiveArtboard(index);
    this.openOptions();
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    const { editor, app } = this;
    if (!editor) return false;
    // The base class sees the key first, and what it handles, Escape included, never gets to the
    // cases below.
    if (super.onKeyDown(event)) return true;
    if (event.key === 'Escape') app.setTool(app.lastSelectionTool);
    else if (event.key === 'Delete' || event.key === 'Backspace') {
      // During a drag nothing is deleted, yet the key still counts as handled.
      if (!this.drag) this.beginChange(() => deleteActiveArtboard(editor, app));
    } else if (this.isEnterOnCanvas(event)) this.openOptions();
    else if (ARROW_DIRECTIONS[event.key] && !event.ctrlKey && !event.metaKey)
      this.beginChange(() => this.nudge(editor, event));
    else return false;
    return true;
  }

  override openOptions(): void {
    void this.app.commands.run('artboards.options');
  }

  override drawOverlay(...overlay: Parameters<OverlayPainter>): void {
    drawArtboardFrames(...overlay);
    super.drawOverlay(...overlay);
  }

  /**
   * The step is the preferred increment, tenfold with Shift: an increment of 2, Shift and a
   * direction of [1, 0] move the artboard by 20, 0.
   */
  private nudge(editor: Editor, { key, shiftKey }: KeyboardEvent): void {
    if (this.drag) return;
    const { doc, prefs } = editor;
    const step = prefs.get('keyboardIncrement') * (shiftKey ? 10 : 1);
    const [dx, dy] = ARROW_DIRECTIONS[key];
    const withArtwork = prefs.get('artboardMoveArtwork');
    doc.transact(
      'Move Artboard',
      () => moveArtboardBy(doc, editor.activeArtboard, dx * step, dy * step, { withArtwork }),
      { coalesce: 'nudge-artboard' },
    );
  }
}

/** Returns the handle of the active artboard under the pointer. */
function handleAt(editor: Editor, event: ToolEvent): HandleName | null {
  const board = editor.artboard();
  // Artboards are upright, so the frame is tested at angle 0. Its rotating parts count as no
  // handle, which lets the caller go on to test for an artboard there.
  const part = board && framePartAt(editor, { ...board, angle: 0 }, event);
  return part && !part.startsWith('rotate-') ? (part as HandleName) : null;
}
