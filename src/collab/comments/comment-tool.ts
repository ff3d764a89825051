/*
 * Turns presses on the canvas into comment drafts and highlights the object that a draft would
 * attach to. A mouse or pen comments at once on the press, while a finger has to wait until it
 * lifts, since the same touch may turn out to be a pan. Hovering and commenting share `targetAt`,
 * so the highlighted object is the one that gets the comment.
 */
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { DRAG_THRESHOLD } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { hitTestDocument } from '../../editing/gestures/hit-test';
import { hitCommentPin } from './comment-pins';
import { leaveFocus } from './leave-focus';

/** Pins a comment to the clicked object or place. Dragging with a finger pans the view. */
export class CommentTool extends GestureTool {
  override deactivate(): void {
    super.deactivate();
    this.editor?.setHover(null);
  }

  /** Returns the id of the object that a click would select. */
  targetAt({ x, y }: ToolEvent): string | null {
    const { editor } = this;
    const hit = editor && hitTestDocument(editor.doc, x, y, hitTolerance(editor));
    // Prefers what the selection would take for the hit object, then the object itself. Null means
    // an empty place.
    return (hit && (editor.selectionTarget(hit.id) ?? hit).id) ?? null;
  }

  override onHover(event: ToolEvent): void {
    this.editor?.setHover(this.targetAt(event));
  }

  override onPointerDown(press: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    if (press.pointerType !== 'touch') {
      this.commentAt(press);
      return;
    }
    // Each move adds the whole distance from the press to this starting pan, so errors don't build
    // up. The distance is in screen pixels because document coordinates shift as the view pans.
    const { panX, panY } = editor.view;
    let isMoving = false;
    this.drag = {
      move({ sx, sy }) {
        const [dx, dy] = [sx - press.sx, sy - press.sy];
        // Once set it stays set, so a finger that returns to where it began still ends a pan and
        // leaves no comment.
        isMoving ||= Math.hypot(dx, dy) > 2 * DRAG_THRESHOLD;
        if (!isMoving) return;
        editor.view.set({ panX: panX + dx, panY: panY + dy });
        editor.viewChanged();
      },
      // A tap on a pin opens its thread.
      end: () => isMoving || hitCommentPin(this.app, editor, press) || this.commentAt(press),
      // An interrupted gesture keeps the panning done so far and starts no draft.
      cancel() {},
    };
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    if (this.isEnterOnCanvas(event)) {
      void this.app.commands.run('comments.add');
      return true;
    }
    // Escape works in two stages: the first press drops an open draft and the tool stays, the next
    // runs `comments.mode`. Returning false leaves other keys to the caller.
    if (event.key !== 'Escape') return false;
    if (this.app.comments?.draft) this.app.comments.cancelDraft();
    else void this.app.commands.run('comments.mode');
    return true;
  }

  private commentAt(event: ToolEvent): void {
    const { comments } = this.app;
    if (!comments?.canComment()) {
      this.app.notify('You can view this document but not comment on it.');
      return;
    }
    const { x, y } = event;
    leaveFocus(this.app.canvasHost);
    comments.startDraft(comments.anchorAt(x, y, this.targetAt(event)));
  }
}
