import type { Transaction } from '../../core/document/history';
import type { PathNode } from '../../core/document/node';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point } from '../../core/geometry/types';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { removeObject } from '../../editing/operations/selected-objects';

/** A tool that draws one path point by point, each point in a gesture and an undo step of its own. */
export class PathDrawingTool extends GestureTool {
  override selectionMode = 'direct' as const;
  /** The path that was drawn last. It stays remembered once it is closed: after Undo the drawing goes on. */
  pathId: string | null = null;
  /** Where the next point would go. */
  cursorPt: Point | null = null;
  /** What the pressed pointer changes. */
  protected tx: Transaction | null = null;

  /** The path that is being drawn. It counts only while it is there, open and selected. */
  protected get path(): PathNode | null {
    const { editor, pathId } = this;
    const node = pathId === null ? undefined : editor?.doc.get(pathId);
    return node?.type === 'path' && !node.closed && editor?.selection.has(node.id) ? node : null;
  }

  get drawnPath(): string | null {
    return this.path?.id ?? null;
  }

  override isDrawing(): boolean {
    return !!this.path;
  }

  override activate(): void {
    this.setCursor('var(--cursor-pen)');
    this.status();
  }

  override deactivate(): void {
    this.finish();
  }

  override commit(): void {
    this.finish();
  }

  override onPointerMove(event: ToolEvent): void {
    this.cursorPt = event;
    super.onPointerMove(event);
  }

  override onPointerUp(event: ToolEvent): void {
    super.onPointerUp(event);
    // A finger that is gone points nowhere.
    if (event.pointerType === 'touch') this.cursorPt = null;
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    if ((event.key !== 'Enter' && event.key !== 'Escape') || (!this.path && !this.drag)) return false;
    this.finish();
    return true;
  }

  override cancel(): void {
    super.cancel();
    this.tx = null;
    // The first point may have gone with the gesture that made it.
    if (!this.editor?.doc.has(this.pathId ?? '')) this.pathId = null;
  }

  /** Opens the undo step of a press; answers whether the document takes one. */
  protected open(label: string): boolean {
    this.tx = this.beginChange(() => this.doc!.begin(label));
    return !!this.tx;
  }

  protected close(): void {
    this.tx?.commit();
    this.tx = null;
  }

  /**
   * Ends the path as it is, with what the pointer is changing. A single point is no path yet and goes; all else is
   * selected as a whole.
   */
  protected finish(): void {
    const { editor, pathId } = this;
    if (this.tx) this.close();
    else this.drag?.cancel();
    this.drag = this.pathId = this.cursorPt = null;
    const node = editor?.doc.get(pathId ?? '');
    if (!editor || node?.type !== 'path') return;
    const { doc, selection, anchors } = editor;
    if (node.anchors.length < 2) doc.transact('Delete', () => removeObject(editor, node.id));
    else if (selection.size === 1 && anchors.has(node.id)) editor.select([node.id]);
    this.overlay();
  }
}
