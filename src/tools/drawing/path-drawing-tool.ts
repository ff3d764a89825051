import type { Transaction } from '../../core/document/history';
import type { PathNode } from '../../core/document/node';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point } from '../../core/geometry/types';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { removeObject } from '../../editing/operations/selected-objects';

/** A tool that draws a path point by point. Each point is a separate gesture and undo step. */
export class PathDrawingTool extends GestureTool {
  static override readonly cursor: string = 'var(--cursor-pen)';

  override selectionMode = 'direct' as const;
  /**
   * The id of the last drawn path. Kept after the path is closed, so that drawing can continue after an undo.
   */
  pathId: string | null = null;
  /** The position of the next point. */
  cursorPt: Point | null = null;
  /** The transaction of the current gesture. */
  protected tx: Transaction | null = null;

  /** The path being drawn. Null unless it still exists, is open and is selected. */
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
    // There is no hover position after a touch.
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
    // Canceling the first gesture also removes the path.
    if (!this.editor?.doc.has(this.pathId ?? '')) this.pathId = null;
  }

  /** Opens a transaction for the current gesture. Returns false if the document can't be changed. */
  protected open(label: string): boolean {
    this.tx = this.beginChange(() => this.doc!.begin(label));
    return !!this.tx;
  }

  protected close(): void {
    this.tx?.commit();
    this.tx = null;
  }

  /**
   * Finishes the path, including the current gesture. Deletes it if it is only a single point, otherwise
   * selects it.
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
