import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import { translateMatrix } from '../../core/geometry/matrix';
import { type Gesture, isDragged } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { reachableInRect } from '../../editing/gestures/marquee';
import { marqueeGesture } from '../../editing/gestures/marquee-gesture';
import { objectAt } from '../../editing/gestures/object-at';
import { TransformSession } from '../../editing/gestures/transform-session';

/** Selects an object inside a group. Each further click adds the next outer group. */
export class GroupSelectionTool extends GestureTool {
  /** The node hit by the last click, and the object that was selected for it. */
  private last: { leaf: string; current: string } | null = null;
  /** Quick clicks select outer groups, so they must not become double clicks. */
  override readonly pressesApart = true;

  private leafAt(event: ToolEvent): Node | null {
    const { editor } = this;
    return editor && objectAt(editor, event);
  }

  override onHover(event: ToolEvent): void {
    this.editor?.setHover(this.leafAt(event)?.id ?? null);
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const leaf = this.leafAt(event);
    if (!leaf) {
      if (!event.shift) editor.clearSelection();
      const select = (rect: Parameters<typeof reachableInRect>[1]) => {
        const found = reachableInRect(editor, rect).map(({ id }) => id);
        editor.select(found, { toggle: event.shift });
      };
      this.drag = marqueeGesture(editor, event, select, 0);
      return;
    }
    const current = this.nextObject(editor, leaf);
    editor.select([current], { add: event.shift || current !== leaf.id });
    this.last = { leaf: leaf.id, current };
    this.drag = this.move(editor, event);
  }

  override openOptions(): void {
    if (this.editor?.hasSelection()) void this.app.commands.run('object.transform.move');
  }

  /**
   * Returns the object that a click selects: first the clicked object itself, then the next outer group each
   * time.
   */
  private nextObject({ doc, selection, isolation }: Editor, leaf: Node): string {
    const { last } = this;
    if (last?.leaf !== leaf.id || !selection.has(last.current)) return leaf.id;
    const parent = doc.parentOf(last.current);
    return parent?.type === 'group' && parent.id !== isolation ? parent.id : last.current;
  }

  private move(editor: Editor, press: ToolEvent): Gesture {
    let session: TransformSession | null | undefined;
    return {
      move: event => {
        if (session === undefined) {
          if (!isDragged(editor, press, event)) return;
          const duplicate = event.alt;
          session = this.beginChange(() => new TransformSession(editor, 'Move', { duplicate }));
        }
        session?.apply(translateMatrix(event.x - press.x, event.y - press.y));
      },
      end: () => session?.commit(),
      cancel: () => session?.cancel(),
    };
  }
}
