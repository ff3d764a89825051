import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import {
  insertWidthPoint,
  isUniformProfile,
  normalizeWidthProfile,
  type WidthPoint,
} from '../../engines/brushes/width-profile';
import { dragWidthPoint } from './drag-width-point';
import { drawWidthPoints } from './draw-width-points';
import { type WidthPart, widthPartAt } from './width-parts';
import { widthPointDialog } from './width-point-dialog';
import { hasEditableWidths, storeWidths } from './width-strokes';
import './width-tool.css';

const CURSOR = 'var(--cursor-width, crosshair)';
/** Selected width points of a node, by index. */
interface SelectedPoints {
  id: string;
  indexes: ReadonlySet<number>;
}

/** Changes the width of strokes by dragging. */
export class WidthTool extends GestureTool {
  /** The node under the pointer, whose width points are shown. */
  private target: string | null = null;
  private selected: SelectedPoints | null = null;
  private hovered: WidthPart | null = null;

  override activate(): void {
    this.setCursor(CURSOR);
    this.status();
  }

  override deactivate(): void {
    super.deactivate();
    this.target = this.hovered = this.selected = null;
    this.overlay();
  }

  override onHover(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    this.point(editor, event);
    this.setCursor(this.hovered?.kind === 'center' ? 'move' : CURSOR);
    this.overlay();
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    const part = editor && this.point(editor, event);
    if (!part) {
      this.selected = null;
      this.overlay();
      return;
    }
    const tx = this.beginChange(() => editor.doc.begin('Width Point'));
    if (!tx) return;
    const { node } = part;
    let { points, index } = pointsWith(part);
    const copies = part.kind === 'center' && event.alt;
    if (copies) points = points.toSpliced(++index, 0, points[index - 1]);
    const adds = event.shift && part.kind !== 'stroke' && this.selected?.id === node.id;
    this.select(node.id, adds ? [...this.selected!.indexes, index] : [index]);
    this.drag = dragWidthPoint(editor, tx, {
      part,
      points,
      index,
      copies,
      from: event,
      follow: (selected, status) => {
        this.select(node.id, selected);
        this.status(status);
      },
    });
  }

  override onDoubleClick(event: ToolEvent): void {
    const { editor } = this;
    const part = editor && this.point(editor, event);
    if (part && !editor.doc.readOnly) void this.editPoint(editor, part);
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    if (this.drag || !this.hasSelectedPoints()) return super.onKeyDown(event);
    if (event.key !== 'Escape') return false;
    this.selected = null;
    this.overlay();
    return true;
  }

  override drawOverlay(context: CanvasRenderingContext2D, editor: Editor): void {
    for (const id of this.shown()) {
      const node = editor.doc.get(id);
      if (!hasEditableWidths(node)) continue;
      const hovered = this.hovered?.node.id === id ? this.hovered : null;
      const selected = this.selected?.id === id ? this.selected.indexes : NONE;
      drawWidthPoints(context, editor, node, { selected, hovered, dragging: !!this.drag });
    }
  }

  /** Whether the Delete key applies to width points. */
  hasSelectedPoints(): boolean {
    const { doc, selected } = this;
    return !!selected?.indexes.size && !isUniformProfile(doc?.get(selected.id)?.widthProfile);
  }

  /** Deletes the selected width points. Returns false if there are none. */
  deleteSelected(): boolean {
    const { doc, selected } = this;
    if (!doc || !selected || !this.hasSelectedPoints()) return false;
    const { id, indexes } = selected;
    const kept = normalizeWidthProfile(doc.get(id)!.widthProfile).filter((_, i) => !indexes.has(i));
    doc.transact('Delete Width Point', () => storeWidths(doc, id, kept));
    this.selected = null;
    this.overlay();
    return true;
  }

  private select(id: string, indexes: Iterable<number>): void {
    const chosen = new Set(indexes);
    this.selected = chosen.size ? { id, indexes: chosen } : null;
  }

  /** Updates the part under the pointer and shows the width points of its node. */
  private point(editor: Editor, event: ToolEvent): WidthPart | null {
    this.hovered = widthPartAt(editor, event, this.shown());
    this.target = this.hovered?.node.id ?? null;
    return this.hovered;
  }

  /** Returns the nodes whose width points are shown. */
  private shown(): Set<string> {
    return new Set([this.selected?.id, this.target].flatMap(id => id ?? []));
  }

  private async editPoint(editor: Editor, part: WidthPart): Promise<void> {
    const { node } = part;
    const { points, index } = pointsWith(part);
    this.select(node.id, [index]);
    const answer = await widthPointDialog(this.app, editor, {
      node,
      points,
      index,
      inserted: part.kind === 'stroke',
      line: part.line,
    });
    // After canceling, an existing point stays selected. A new one no longer exists.
    const isGone = answer === 'delete' || (!answer && part.kind === 'stroke');
    if (isGone) this.selected = null;
    this.overlay();
  }
}

const NONE: ReadonlySet<number> = new Set();

/**
 * Returns the width points, with a new one if the stroke was clicked between them, and the index of the
 * clicked point.
 */
function pointsWith(part: WidthPart): { points: WidthPoint[]; index: number } {
  const { widthProfile } = part.node;
  const points = normalizeWidthProfile(widthProfile);
  const known = part.kind === 'stroke' ? points.findIndex(({ t }) => t === part.t) : part.index;
  if (known >= 0 || part.kind !== 'stroke') return { points, index: known };
  const { profile, index } = insertWidthPoint(widthProfile, part.t);
  return { points: profile, index };
}
